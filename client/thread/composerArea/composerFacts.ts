import type { ComponentType } from "react";
import type { Command } from "../../frame/Command.ts";
import type { ConversationSummary } from "../../records/conversation.ts";

/** What the composer's buttons and the items of its menu decide by. No keystroke but the first and the last changes it. */
export interface ComposerFacts {
  readonly conversation: ConversationSummary | undefined;
  /** Whose draft this is. For a linked entry of the list it is not `conversation.id`. */
  readonly conversationId: string;
  /** The user may write here. */
  readonly enabled: boolean;
  readonly mode: "compose" | "edit" | "forward";
  /** The edit is that of a scheduled message. */
  readonly isScheduled: boolean;
  /** There is something to send: text, attachments, a sticker or a forward. */
  readonly hasContent: boolean;
  /** A voice note is being recorded here, and its bar stands in the field's place. */
  readonly isRecording: boolean;
}

export type ComposerCommand = Command<ComposerFacts>;

export interface ComposerPanelProps {
  anchor: Element;
  facts: ComposerFacts;
  onClose(): void;
  /** Takes the thread to its end, where what was sent appears. */
  onSent(): void;
}

/** A button of the bar. It either acts, or opens a menu or a popover at itself. */
export type ComposerButton = Omit<ComposerCommand, "run"> & {
  readonly id: string;
  /** Drawn as a badge. Without one to show, such a button leaves an empty composer on a phone. */
  count?(facts: ComposerFacts): number | undefined;
} & (Pick<ComposerCommand, "run"> | { readonly Panel: ComponentType<ComposerPanelProps> });
