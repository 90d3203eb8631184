import { PICTURE_TYPES } from "../../../core/media/heic.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { attachFiles } from "./attachFiles.ts";

const attachmentPickerKinds = { image: PICTURE_TYPES, video: "video/*", file: "*/*" };

export type AttachmentPickerKind = keyof typeof attachmentPickerKinds;

/** A new input each time, so that the same file can be chosen again. */
export function openAttachmentPicker(app: AppRuntime, kind: AttachmentPickerKind, conversationId: string): void {
  const input = document.createElement("input");
  Object.assign(input, { type: "file", multiple: true, accept: attachmentPickerKinds[kind] });
  input.addEventListener("change", () => {
    // Whoever wants a photo to be made smaller chooses "Изображение".
    void attachFiles(app, [...(input.files ?? [])], conversationId, "compose", kind === "file");
  });
  input.click();
}
