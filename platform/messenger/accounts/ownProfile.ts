import type { Caller } from "../http/router.ts";
import type { Messenger } from "../messenger.ts";
import type { User } from "../organisation.ts";
import { timeText } from "../timeText.ts";
import { availabilityRecord } from "./availability.ts";
import { mediaSettingRecord, personalMediaOf } from "./personalMedia.ts";
import { deviceRecord, ownUserRecord } from "./users.ts";

const initialPreferences = () => ({
  mute_new_public_space_groups: false,
  hide_threads_from_chat_lists: false,
  video_effect: { mode: "none", blur_radius: 10, selected_background_id: "black" },
});

/** Change them in place. */
export function preferencesOf(messenger: Messenger, user: User) {
  const byUser = messenger.keep("preferences", () => new Map<string, ReturnType<typeof initialPreferences>>());
  const preferences = byUser.get(user.id) ?? initialPreferences();
  byUser.set(user.id, preferences);
  return preferences;
}

/** The answer to every read and change of the own profile. */
export function ownProfileRecord(messenger: Messenger, { user, deviceId }: Caller) {
  const media = personalMediaOf(messenger, user);
  return {
    user: ownUserRecord(user),
    current_device: deviceRecord(user, deviceId),
    ...preferencesOf(messenger, user),
    video_backgrounds: media.videoBackgrounds.map(({ id }) => ({
      id,
      asset_url: `/v1/profile/me/video-backgrounds/${id}`,
    })),
    workspace_background: mediaSettingRecord(media, "workspace-background"),
    call_ringtone: mediaSettingRecord(media, "ringtone"),
    status: availabilityRecord(user),
    server_time: timeText(Date.now()),
  };
}
