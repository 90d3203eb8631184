import { apiDeleteProfilePhoto } from "../../core/endpoints/profile.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { saveSetting, settingsOfReply } from "../saveSetting.ts";

export interface PhotoHandlers {
  removeProfilePhoto(): Promise<void>;
}

export function createPhotoHandlers(app: AppRuntime): PhotoHandlers {
  return {
    removeProfilePhoto() {
      return saveSetting(app, {
        flag: "photoBusy",
        failureText: "Не удалось удалить фото профиля",
        async request(token) {
          const reply = await apiDeleteProfilePhoto(token);
          // A server may leave the address out, and the merge would then keep the old one.
          return settingsOfReply(app, { ...reply, user: { avatar_url: "", ...reply.user } });
        },
      });
    },
  };
}
