/*
 * Saves the account's video effect and its own backgrounds. Mode and choice pass through
 * updateVideoEffect, which gives saveSetting an optimistic value along with the previous one.
 * Upload and deletion pass through changeBackgrounds, which takes the new list from the server's
 * reply. Both paths share one busy flag and turn the reply into settings the same way.
 */
import {
  apiDeleteVideoBackground,
  apiUpdateOwnProfile,
  apiUploadVideoBackground,
} from "../../core/endpoints/profile.ts";
import { convertHeicToJpeg } from "../../core/media/heic.ts";
import type { OwnProfile, VideoEffect, VideoEffectMode } from "../../records/session.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { mergeVideoEffect } from "../../session/record/sessionRecordRules.ts";
import { currentSession } from "../../session/sessionState.ts";
import { saveSetting, settingsOfReply } from "../saveSetting.ts";

export interface VideoHandlers {
  /**
   * Changes the mode alone; the selected background is kept.
   */
  setVideoEffectMode(mode: VideoEffectMode): Promise<void>;
  /** Turns the background on when no effect is; a blur stays a blur. */
  selectVideoBackground(id: string): Promise<void>;
  /**
   * HEIC is accepted and sent as JPEG.
   */
  uploadVideoBackground(file: File): Promise<void>;
  deleteVideoBackground(id: string): Promise<void>;
}

const BACKGROUND_TYPES = ["image/png", "image/jpeg", "image/webp"];
/**
 * 5,242,880 bytes; a file of exactly this size still passes.
 */
const MAX_BACKGROUND_BYTES = 5 * 1024 * 1024;

export function createVideoHandlers(app: AppRuntime): VideoHandlers {
  // The change returns just the fields that differ, and merging it over the held effect keeps the
  // rest. With { mode: "none", selected_background_id: "black" } held, selecting "own" gives
  // "virtual_background" with "own"; had the mode been "blur", only the id would change.
  function updateVideoEffect(change: (held: VideoEffect) => Partial<VideoEffect>, failureText: string) {
    const previous = mergeVideoEffect(currentSession(app)?.videoEffect);
    const videoEffect = mergeVideoEffect(previous, change(previous));
    return saveSetting(app, {
      flag: "videoEffectBusy",
      failureText,
      optimistic: { shown: { videoEffect }, previous: { videoEffect: previous } },
      // Sends the whole merged effect, not just the changed field.
      request: async (token) => settingsOfReply(app, await apiUpdateOwnProfile(token, { videoEffect })),
    });
  }

  function changeBackgrounds(send: (token: string) => Promise<OwnProfile>, failureText: string) {
    return saveSetting(app, {
      flag: "videoEffectBusy",
      failureText,
      // The file is prepared inside this request, so a file that is too large rejects it just as a
      // server error would.
      async request(token) {
        const reply = await send(token);
        // An empty list may be left out of the answer, which must not bring the last background back.
        return settingsOfReply(app, { ...reply, video_backgrounds: reply.video_backgrounds ?? [] });
      },
    });
  }

  return {
    setVideoEffectMode: (mode) => updateVideoEffect(() => ({ mode }), "Не удалось сохранить настройку фона"),
    selectVideoBackground: (id) =>
      updateVideoEffect(
        ({ mode }) => ({ selected_background_id: id, mode: mode === "none" ? "virtual_background" : mode }),
        "Не удалось выбрать фон",
      ),
    uploadVideoBackground: (file) =>
      changeBackgrounds(
        async (token) => apiUploadVideoBackground(token, await prepareBackground(file)),
        "Не удалось загрузить фон",
      ),
    deleteVideoBackground: (id) =>
      changeBackgrounds((token) => apiDeleteVideoBackground(token, id), "Не удалось удалить фон"),
  };
}

async function prepareBackground(picked: File): Promise<File> {
  // Conversion must come before both checks: the limit then applies to the JPEG that is sent, and
  // the type list, which has no HEIC, would otherwise refuse such a file.
  const file = await convertHeicToJpeg(picked);
  if (file.size > MAX_BACKGROUND_BYTES) throw new Error("Файл фона должен быть меньше 5 МБ.");
  if (!BACKGROUND_TYPES.includes(file.type)) throw new Error("Поддерживаются PNG, JPEG, WEBP, HEIC и HEIF.");
  return file;
}
