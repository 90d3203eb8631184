import { guessMimeType } from "../../../../shared/mimeTypes.ts";
import { voiceNotes } from "../../../composer/voice/voiceNotes.ts";
import { MEDIA_COMPOSER_ENABLED } from "../../../core/config/buildSettings.ts";
import type { ComposerMode } from "../../../conversations/drafts/composerDraft.ts";
import { composerState } from "../../../conversations/drafts/composerState.ts";
import { isImageFile } from "../../../core/media/attachedFiles.ts";
import { editMetaOf, setFileEditMeta } from "../../../core/media/fileEditMeta.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin } from "../../../session/login.ts";
import { composerView } from "../composerView.ts";
import { DraftMediaComposer } from "./mediaComposer.ts";

const MAX_COPIED_BYTES = 32 * 1024 * 1024;
const SHOWN_PICTURES = /png|avif|bmp|gif|hei[cf]|jpe?g|svg|webp|icon/;

/** Adds those of the files that can be sent and tells of the others. New pictures open the media composer. */
export async function acceptFiles(
  app: AppRuntime,
  files: readonly File[],
  conversationId: string,
  mode: ComposerMode = "compose",
  asOriginals = false,
): Promise<void> {
  if (mode !== "compose") {
    const first = mode === "edit" ? "сохраните или отмените правку" : "отправьте или отмените пересылку";
    app.do.status.setNotice(`Файл не добавлен: сначала ${first}.`);
    return;
  }
  const login = currentLogin(app);
  const view = app.slice(composerView);
  const taken: (File | string)[] = [];
  for (const file of files) taken.push(await take(file));
  if (!login?.isCurrent()) return;
  const sound = taken.filter((one) => one instanceof File);
  // Without an editor they go as they are.
  const pictures = MEDIA_COMPOSER_ENABLED ? sound.filter(isImageFile) : [];
  for (const picture of pictures) setFileEditMeta(picture, { ...editMetaOf(picture), asFile: asOriginals });
  if (sound.length > 0) await app.do.draftMedia.addComposerAttachments(sound, conversationId);
  // A recording keeps the stage, and so does a post, whose notes would be the caption. The pictures wait in the tray.
  const isRecording = app.slice(voiceNotes).get().conversationId === conversationId;
  const opensEditor = MEDIA_COMPOSER_ENABLED && pictures.length > 0 && !isRecording && !view.get().isMakingPost;
  if (opensEditor) await DraftMediaComposer.preload();
  if (app.slice(composerState).get().composerDraftConversationId !== conversationId) return;

  const [problem = "", ...further] = taken.filter((one) => typeof one === "string");
  view.set({
    composerProblem: further.length > 0 ? `${problem} Не добавлено ещё файлов: ${further.length}.` : problem,
  });
  if (opensEditor) view.set({ isMediaComposerOpen: true });
}

/** The file as it is now, or why it cannot be sent. One on disk turns unreadable once it is saved again or moved. */
async function take(file: File): Promise<File | string> {
  const { name, size, lastModified } = file;
  const isCopied = size <= MAX_COPIED_BYTES;
  try {
    // A dropped folder looks like a file until it is read.
    const bytes = await (isCopied ? file : file.slice(0, 1)).arrayBuffer();
    if (size === 0) return `Файл «${name}» пуст. Выберите другой.`;
    return new File([isCopied ? bytes : file], name, { type: typeOf(file), lastModified });
  } catch {
    return `Не удалось прочитать «${name}». Если это папка, упакуйте её в архив.`;
  }
}

function typeOf({ name, type }: File): string {
  // No page can show a scanner's TIFF or a drawing, so they go as documents.
  if (type.startsWith("image/") && !SHOWN_PICTURES.test(type)) return "application/octet-stream";
  // On Linux, Chromium knows none for "IMG_0412.MOV".
  return type || guessMimeType(name);
}
