import { apiUpdateOwnProfile } from "../../core/endpoints/profile.ts";
import type { AuthSession, OwnProfile } from "../../records/session.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { setThreadListPreference } from "../../session/record/sessionRecordRules.ts";
import { type Preference, preferenceSaves } from "./preferenceSaves.ts";

export interface PreferenceHandlers {
  saveMuteNewPublicSpaceGroups(mute: boolean): Promise<void>;
  saveHideThreadsFromChatLists(hide: boolean): Promise<void>;
}

const FAILURE_TEXTS: Record<Preference, string> = {
  muteNewPublicSpaceGroups: "Не удалось сохранить настройку уведомлений. Попробуйте ещё раз.",
  hideThreadsFromChatLists: "Не удалось сохранить отображение тредов. Попробуйте ещё раз.",
};

export function createPreferenceHandlers(app: AppRuntime): PreferenceHandlers {
  const saves = app.slice(preferenceSaves);

  async function save(name: Preference, value: boolean, take: (latest: AuthSession, reply: OwnProfile) => AuthSession) {
    const login = currentLogin(app);
    const { account } = app;
    if (!login || saves.get()[name]?.saving !== undefined) return;
    saves.set({ [name]: { saving: value } });
    let error = "";
    try {
      const reply = await apiUpdateOwnProfile(login.accessToken, { [name]: value });
      if (login.isCurrent()) app.do.session.updateSession((latest) => take(latest, reply));
    } catch (failure) {
      console.warn(`[settings] ${name} was not saved`, failure);
      error = FAILURE_TEXTS[name];
    }
    if (app.account === account) saves.set({ [name]: { error } });
  }

  return {
    saveMuteNewPublicSpaceGroups: (mute) =>
      save("muteNewPublicSpaceGroups", mute, (latest, reply) => ({
        ...latest,
        muteNewPublicSpaceGroups: reply.mute_new_public_space_groups ?? false,
      })),

    saveHideThreadsFromChatLists: (hide) =>
      save("hideThreadsFromChatLists", hide, (latest, reply) => {
        // An older server accepts the request and ignores the field.
        if ((reply.hide_threads_from_chat_lists ?? false) !== hide) throw new Error("The server kept its own value");
        return setThreadListPreference(latest, hide);
      }),
  };
}
