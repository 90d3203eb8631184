import type { RangeSelection } from "lexical";
import type { ComposerSnapshot } from "../core/messageText/composerSnapshot.ts";
import type { ComposerFormat } from "./editing/composerFormats.ts";
import type { MentionCandidate } from "./mentions/mentionCandidate.ts";

export interface RichComposerProps {
  /** Loaded with `mentions` at mount and whenever one of the two keys changes; changing it alone does nothing. */
  value: string;
  mentions: ComposerSnapshot["mentions"];
  documentKey?: string;
  composerSyncKey?: number;
  /** Also the accessible name of the field. */
  placeholder: string;
  disabled?: boolean;
  /** Enter starts a new block, and only Ctrl+Enter submits. */
  enterInsertsNewline?: boolean;
  canSubmit: boolean;
  canCancelEdit?: boolean;
  canRequestEditLast?: boolean;

  mentionEnabled?: boolean;
  mentionCandidates?: readonly MentionCandidate[];
  mentionCandidatesLoading?: boolean;
  /** Nobody of the group is known yet. */
  mentionMembersPending?: boolean;
  mentionCandidatesLoadingMore?: boolean;
  mentionCandidatesHasMore?: boolean;
  mentionCandidatesError?: unknown;

  /** When it changes, a clipboard read that is still under way is dropped. */
  pasteContextKey?: unknown;

  /** Never called for a load. */
  onChange(snapshot: ComposerSnapshot): void;
  onSubmit(): void;
  onCancelEdit?(): void;
  onRequestEditLast?(): void;
  onFocusChange?(focused: boolean): void;
  /** Without it, files on the clipboard are ignored. */
  onPasteFiles?(files: File[]): void;
  onPasteFilesError?(message: string): void;
  onMentionQueryChange?(query: string | null): void;
  onLoadMoreMentionCandidates?(): void;
  onRetryMentionCandidates?(): void;
}

export interface RichComposerHandle {
  formatSelection(format: ComposerFormat): void;
  focus(mode?: "preserve" | "end", selection?: RangeSelection | null): void;
  reset(): void;
  /** Reports no change and empties the undo history. */
  loadSnapshot(snapshot: ComposerSnapshot): void;
  /** One step that can be undone, reported like typing. */
  replaceContent(snapshot: ComposerSnapshot): void;
  getSnapshot(): ComposerSnapshot;
  insertText(text: string): void;
  insertMarkdown(markdown: string): void;
  appendQuote(text: string): void;
  getRootElement(): HTMLElement | null;
}
