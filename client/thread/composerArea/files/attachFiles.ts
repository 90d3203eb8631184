import { describeFailure } from "../../../core/requests/networkErrors.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { composerView } from "../composerView.ts";

/** The one way in for picked, pasted and dropped files. */
export async function attachFiles(app: AppRuntime, files: readonly File[], conversationId: string): Promise<void> {
  try {
    await (await import("./acceptFiles.ts")).acceptFiles(app, files, conversationId);
  } catch (error) {
    app.slice(composerView).set({ composerProblem: describeFailure(error, "Не удалось добавить файлы") });
  }
}
