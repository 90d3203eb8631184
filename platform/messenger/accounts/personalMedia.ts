import type { Messenger } from "../messenger.ts";
import type { StoredFile, User } from "../organisation.ts";

export interface KeptFile extends StoredFile {
  id: string;
}

/** A setting that is one file or none, with the count of its changes. */
export interface MediaSetting {
  revision: number;
  file?: KeptFile;
}

export interface PersonalMedia {
  ringtone: MediaSetting;
  "workspace-background": MediaSetting;
  videoBackgrounds: KeptFile[];
}

export type MediaName = "ringtone" | "workspace-background";

export function personalMediaOf(messenger: Messenger, user: User): PersonalMedia {
  const byUser = messenger.keep("personalMedia", () => new Map<string, PersonalMedia>());
  const media = byUser.get(user.id) ?? {
    ringtone: { revision: 0 },
    "workspace-background": { revision: 0 },
    videoBackgrounds: [],
  };
  byUser.set(user.id, media);
  return media;
}

export function mediaSettingRecord(media: PersonalMedia, name: MediaName) {
  const { revision, file } = media[name];
  const asset = file && { id: file.id, content_type: file.type, asset_url: `/v1/profile/me/${name}/assets/${file.id}` };
  return { revision, [name === "ringtone" ? "audio" : "image"]: asset ?? null };
}
