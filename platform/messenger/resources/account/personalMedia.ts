/*
 * Stores and serves the files of a user's settings: a ringtone, a workspace background and up to
 * five video backgrounds. The first two are single files that share one set of routes, built by
 * mediaSetting, and each change of them is published to the user. Video backgrounds form a list
 * and answer with the whole own profile instead. Uploads pass a check of their kind before kept
 * stores them and gives them an id, and reads look only among the caller's own files.
 */
import { randomUUID } from "node:crypto";
import { isRingtoneWav } from "../../../../client/session/personalMedia/ringtoneWav.ts";
import {
  MAX_WORKSPACE_BACKGROUND_BYTES,
  WORKSPACE_BACKGROUND_TYPES,
} from "../../../../client/records/personalMedia.ts";
import { ownProfileRecord, preferencesOf } from "../../accounts/ownProfile.ts";
import { type KeptFile, type MediaName, mediaSettingRecord, personalMediaOf } from "../../accounts/personalMedia.ts";
import type { UploadedFile } from "../../fileStore.ts";
import { fileReply } from "../../http/fileReply.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";

const MAX_VIDEO_BACKGROUNDS = 5;

/** The files of an account's settings. Only their owner can read them. */
export function personalMedia(messenger: Messenger): void {
  mediaSetting(messenger, "ringtone", "profile.ringtone.updated", uploadedRingtone);
  mediaSetting(messenger, "workspace-background", "user.workspace_background.updated", uploadedBackground);
  videoBackgrounds(messenger);
}

function mediaSetting(
  messenger: Messenger,
  name: MediaName,
  event: string,
  uploaded: (body: RequestBody) => UploadedFile,
) {
  const path = `/v1/profile/me/${name}`;

  function change(user: User, file: KeptFile | undefined) {
    const media = personalMediaOf(messenger, user);
    // Removal also raises the revision: a file at revision 3 becomes no file at revision 4. A
    // client can thus tell an emptied setting from one that was not touched.
    media[name] = { revision: media[name].revision + 1, file };
    const record = mediaSettingRecord(media, name);
    messenger.realtime.publish(user.id, { type: event, payload: record });
    return record;
  }

  messenger.routeBeforeTerms(`GET ${path}`, ({ user }) => mediaSettingRecord(personalMediaOf(messenger, user), name));
  // The check runs innermost, before storing and before the change, so a refused upload leaves the
  // old file and its revision as they were.
  messenger.route(`PUT ${path}`, ({ user, body }) => change(user, kept(messenger, uploaded(body))));
  messenger.route(`DELETE ${path}`, ({ user }) => change(user, undefined));
  // The setting holds one file or none, so it is wrapped in a list for fileAmong. After a
  // replacement the former asset id gives 404.
  messenger.routeBeforeTerms(`GET ${path}/assets/:id`, ({ user, param }) =>
    fileReply(messenger.files, fileAmong([personalMediaOf(messenger, user)[name].file], param("id"))),
  );
}

function videoBackgrounds(messenger: Messenger): void {
  const path = "/v1/profile/me/video-backgrounds";
  const backgroundsOf = (user: User) => personalMediaOf(messenger, user).videoBackgrounds;

  messenger.route(`GET ${path}/:id`, ({ user, param }) =>
    fileReply(messenger.files, fileAmong(backgroundsOf(user), param("id"))),
  );

  messenger.route(`POST ${path}`, (request) => {
    const backgrounds = backgroundsOf(request.user);
    // Checked before the upload is stored, so a refused sixth background leaves no file behind.
    if (backgrounds.length >= MAX_VIDEO_BACKGROUNDS) {
      throw new Refusal(409, "video_background_limit", "Можно хранить не больше пяти фонов. Удалите ненужный.");
    }
    backgrounds.push(kept(messenger, uploadedBackground(request.body)));
    return ownProfileRecord(messenger, request);
  });

  messenger.route(`DELETE ${path}/:id`, (request) => {
    const backgrounds = backgroundsOf(request.user);
    const background = fileAmong(backgrounds, request.param("id"));
    // fileAmong returns the very element of this list, so indexOf finds it. A copy would give -1,
    // and splice would then remove the last background instead.
    backgrounds.splice(backgrounds.indexOf(background), 1);
    const effect = preferencesOf(messenger, request.user).video_effect;
    // Without this the effect would go on naming a background that is gone.
    if (effect.selected_background_id === background.id) effect.selected_background_id = "black";
    return ownProfileRecord(messenger, request);
  });
}

function kept({ files }: Messenger, upload: UploadedFile): KeptFile {
  return { ...files.store(upload), id: randomUUID() };
}

/**
 * Accepts empty places, because a setting may have no file; they match no id and end in the 404.
 */
function fileAmong(files: (KeptFile | undefined)[], id: string): KeptFile {
  const file = files.find((other) => other?.id === id);
  if (!file) throw new Refusal(404, "asset_not_found", "Файл не найден.");
  return file;
}

function uploadedRingtone(body: RequestBody): UploadedFile {
  const [file] = body.files("ringtone");
  if (!file || !isRingtoneWav(file.bytes)) {
    throw new Refusal(400, "invalid_ringtone", "Выберите MP3 или WAV до 5 МиБ и 30 секунд.");
  }
  // The bytes were checked, so the stored type follows them and not what the upload declared.
  return { ...file, type: "audio/wav" };
}

function uploadedBackground(body: RequestBody): UploadedFile {
  const [file] = body.files("background");
  // A missing file counts as size 0 and is refused like an empty one. A file of exactly the
  // maximum size passes.
  const size = file?.bytes.length ?? 0;
  if (!file || size === 0 || size > MAX_WORKSPACE_BACKGROUND_BYTES || !WORKSPACE_BACKGROUND_TYPES.includes(file.type)) {
    throw new Refusal(400, "invalid_background", "Выберите изображение JPEG, PNG или WebP до 5 МиБ.");
  }
  return file;
}
