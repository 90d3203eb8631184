import { composerField, composerState } from "../../../conversations/drafts/composerState.ts";
import { isImageFile } from "../../../core/media/attachedFiles.ts";
import { ensureFileEditMeta } from "../../../core/media/fileEditMeta.ts";
import { layout } from "../../../frame/layout/layoutState.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentLogin } from "../../../session/login.ts";
import { composerView } from "../composerView.ts";

/** Adds those of the files that can be sent and tells of the others. New pictures open the media composer. */
export async function acceptFiles(app: AppRuntime, files: readonly File[], conversationId: string): Promise<void> {
  const login = currentLogin(app);
  const view = app.slice(composerView);
  // The next Enter is meant to send, not to press "+" again.
  const keepsFocus = view.get().isMediaComposerOpen || app.slice(layout).get().layoutMode === "phone";
  if (!keepsFocus) app.resource(composerField).current?.focus();

  const problems = await Promise.all(files.map(problemOf));
  if (!login?.isCurrent()) return;
  const sound = files.filter((_, index) => !problems[index]);
  const pictures = sound.filter(isImageFile).map(ensureFileEditMeta);
  if (sound.length > 0) await app.do.draftMedia.addComposerAttachments(sound, conversationId);
  if (app.slice(composerState).get().composerDraftConversationId !== conversationId) return;

  const [problem = "", ...further] = problems.filter(Boolean);
  view.set({
    composerProblem: further.length > 0 ? `${problem} Не добавлено ещё файлов: ${further.length}.` : problem,
  });
  // A recording keeps the stage; the pictures wait in the tray.
  if (pictures.length > 0 && !view.get().isRecording) view.set({ isMediaComposerOpen: true });
}

async function problemOf(file: File): Promise<string> {
  try {
    // A dropped folder looks like a file until it is read.
    await (file.size > 0 ? file.slice(0, 1) : file).arrayBuffer();
  } catch {
    return `Не удалось прочитать «${file.name}». Если это папка, упакуйте её в архив.`;
  }
  return file.size > 0 ? "" : `Файл «${file.name}» пуст. Выберите другой.`;
}
