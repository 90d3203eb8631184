import type { ComposerMode } from "../../../conversations/drafts/composerDraft.ts";
import { composerField } from "../../../conversations/drafts/composerState.ts";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import { isTouchedPhone } from "../../../frame/layout/layoutState.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { composerView } from "../composerView.ts";

/** The one way in for picked, pasted and dropped files. */
export async function attachFiles(
  app: AppRuntime,
  files: readonly File[],
  conversationId: string,
  mode?: ComposerMode,
  asOriginals?: boolean,
): Promise<void> {
  // What is typed next is meant for the message, and a blank not for the "+" that was pressed last.
  const keepsFocus = app.slice(composerView).get().isMediaComposerOpen || isTouchedPhone();
  if (!keepsFocus) app.resource(composerField).current?.focus();

  try {
    await (await import("./acceptFiles.ts")).acceptFiles(app, files, conversationId, mode, asOriginals);
  } catch (error) {
    app.slice(composerView).set({ composerProblem: describeFailure(error, "Не удалось добавить файлы") });
  }
}
