import type { Attachment } from "../../records/message.ts";
import { defineSlice } from "../../runtime/slice.ts";

export interface ViewerMediaItem {
  readonly attachment: Attachment;
  /** Who sent it, and when. */
  readonly originLabel: string;
  readonly messageId: string;
}

/** "file" is the card for a file that nothing can show. */
export type ViewerKind = "media" | "pdf" | "office" | "markdown" | "file";

export interface AttachmentViewerState {
  readonly kind: ViewerKind;
  /** Several only in a gallery. */
  readonly items: readonly ViewerMediaItem[];
  readonly index: number;
  /** Shows the file as what it is, whatever a feature above makes of it. */
  readonly plainMarkdown?: boolean;
  /** Adds the button that leaves the viewer for the message. */
  onGoToMessage?(messageId: string): void;
  /** Returns whether it has followed a link inside a document; the viewer then closes. */
  onOpenMessageLink?(href: string): boolean;
}

export interface ViewerHandlers {
  openViewer(viewer: AttachmentViewerState): void;
  closeViewer(): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    viewer: ViewerHandlers;
  }
}

export const attachmentViewer = defineSlice("attachmentViewer", "account", () => ({
  viewer: null as AttachmentViewerState | null,
}));
