import { createEmptyHistoryState } from "@lexical/history";
import {
  $addUpdateTag,
  $createParagraphNode,
  $createRangeSelectionFromDom,
  $getNodeByKey,
  $getRoot,
  $isParagraphNode,
  $setCompositionKey,
  $setSelection,
  CLEAR_HISTORY_COMMAND,
  COMMAND_PRIORITY_HIGH,
  FORMAT_TEXT_COMMAND,
  HISTORIC_TAG,
  HISTORY_MERGE_TAG,
  HISTORY_PUSH_TAG,
  KEY_ESCAPE_COMMAND,
  mergeRegister,
  type RangeSelection,
  registerEventListeners,
  SELECTION_CHANGE_COMMAND,
  SKIP_SCROLL_INTO_VIEW_TAG,
  UNDO_COMMAND,
  type UpdateListenerPayload,
} from "lexical";
import { createStore } from "zustand/vanilla";
import { type ComposerSnapshot, EMPTY_SNAPSHOT, sameSnapshot } from "../core/messageText/composerSnapshot.ts";
import { applyComposerFormat, formatStateOf } from "./editing/applyComposerFormat.ts";
import { appendQuoteBlock } from "./editing/blockRules.ts";
import { createComposerEditor, registerEditing } from "./editing/composerEditor.ts";
import { type ComposerFormat, composerFormats, type FormatState } from "./editing/composerFormats.ts";
import { copyListSigns } from "./editing/copyListSigns.ts";
import { insertMarkdownAtSelection } from "./editing/insertMarkdownAtSelection.ts";
import { insertPlainText } from "./editing/insertPlainText.ts";
import { exportComposerMarkdown } from "./markdown/exportComposerMarkdown.ts";
import { formatTyped } from "./markdown/formatSigns.ts";
import { importComposerMarkdown } from "./markdown/importComposerMarkdown.ts";
import { type MentionCandidate, mentionCandidateName } from "./mentions/mentionCandidate.ts";
import { findMentionQuery, insertMention } from "./mentions/mentionQuery.ts";
import { rangeSelection, textBeforeCaret } from "./nodes/blocks.ts";
import type { RichComposerHandle, RichComposerProps } from "./richComposerContract.ts";

/** What is drawn around the text. Plain typing changes none of it, and so renders nothing. */
export interface ComposerView {
  isEmpty: boolean;
  focused: boolean;
  hasRange: boolean;
  toolbarOpenedByKeyboard: boolean;
  toolbarDismissed: boolean;
  toolbarFocusRequests: number;
  formatStates: Partial<Record<ComposerFormat, FormatState>>;
  mentionQuery: string | null;
  activeCandidate: number;
}

const LOAD_TAG = "velmo-composer-load";
const DOUBLE_PRESS_MS = 500;

export function wantsToolbar(view: ComposerView): boolean {
  return !view.toolbarDismissed && (view.hasRange || view.toolbarOpenedByKeyboard);
}

/** One mounted composer: its editor, its selection and what it tells its host. */
export class ComposerController implements RichComposerHandle {
  readonly editor = createComposerEditor();
  readonly view = createStore<ComposerView>(() => ({
    isEmpty: true,
    focused: false,
    hasRange: false,
    toolbarOpenedByKeyboard: false,
    toolbarDismissed: false,
    toolbarFocusRequests: 0,
    formatStates: {},
    mentionQuery: null,
    activeCandidate: 0,
  }));
  /** The next paste before this time goes in as plain text. */
  plainPasteDeadline = 0;

  #props: RichComposerProps;
  readonly #history = createEmptyHistoryState();
  #reported = EMPTY_SNAPSHOT;
  #savedSelection: RangeSelection | null = null;
  #generation = 0;
  /** By the last Enter, unless something has been written since. */
  #submitted: { documentKey?: string; body: string; time: number } | null = null;
  /** Nothing has been written or formatted since an empty text was loaded. */
  #untouched = false;

  constructor(props: RichComposerProps) {
    this.#props = props;
  }

  get props(): RichComposerProps {
    return this.#props;
  }

  setProps(props: RichComposerProps): void {
    this.#props = props;
    this.editor.setEditable(!props.disabled);
  }

  attach(element: HTMLElement): () => void {
    const { editor } = this;
    const unregister = mergeRegister(
      registerEditing(editor, this.#history),
      editor.registerUpdateListener((update) => update.editorState.read(() => this.#report(update), { editor })),
      editor.registerCommand(
        SELECTION_CHANGE_COMMAND,
        () => {
          // After every letter the browser tells again of the caret that the letter has moved.
          if (!isSameRange(rangeSelection(), this.#savedSelection)) this.#trackSelection();
          return false;
        },
        COMMAND_PRIORITY_HIGH,
      ),
      // The editor would drop the focus, and the next words would go nowhere.
      editor.registerCommand(KEY_ESCAPE_COMMAND, () => true, COMMAND_PRIORITY_HIGH),
      // The system's own menus format too. What Markdown cannot carry, underlining say, is refused.
      editor.registerCommand(
        FORMAT_TEXT_COMMAND,
        (id) => {
          const format = composerFormats.find((known) => known.id === id);
          if (format && this.#acceptsChanges() && applyComposerFormat(format.id)) $addUpdateTag(HISTORY_PUSH_TAG);
          return true;
        },
        COMMAND_PRIORITY_HIGH,
      ),
    );
    editor.setRootElement(element);
    // After the editor's own listeners.
    const unlisten = registerEventListeners(element, { copy: copyListSigns, cut: copyListSigns });
    return () => {
      unlisten();
      unregister();
      editor.setRootElement(null);
    };
  }

  /** The second half of a double press would go on with the next text, such as the draft that comes back after an edit. */
  submitByKey({ timeStamp: time }: KeyboardEvent): void {
    const { documentKey, onSubmit } = this.#props;
    const { body } = this.#reported;
    const last = this.#submitted;
    const isNextText = last?.documentKey === documentKey && last?.body !== body;
    if (last && isNextText && time - last.time < DOUBLE_PRESS_MS) return;
    this.#submitted = { documentKey, body, time };
    onSubmit();
  }

  /** For work that resumes later: the check fails once the content has changed or `dropPendingWork` was called. */
  guard(): () => boolean {
    const generation = this.#generation;
    return () => generation === this.#generation;
  }

  dropPendingWork(): void {
    this.#generation += 1;
  }

  /** A change from outside the typing: it acts on the selection that the user last had, and is one undo step. */
  mutate(change: () => void): void {
    this.#endComposition();
    if (!this.#acceptsChanges()) return;
    this.editor.update(
      () => {
        this.#takePageSelection();
        if (!rangeSelection()) this.#select(this.#savedSelection);
      },
      { discrete: true, tag: HISTORY_MERGE_TAG },
    );
    this.editor.update(change, { discrete: true, tag: HISTORY_PUSH_TAG });
  }

  /** Tries a rule on the present selection; when it acts, that is one undo step. */
  tryRule(rule: () => boolean): boolean {
    let acted = false;
    this.editor.update(
      () => {
        acted = rule();
        if (acted) $addUpdateTag(HISTORY_PUSH_TAG);
      },
      { discrete: true },
    );
    return acted;
  }

  /** Only the next letter tells that `_id и user_` ends within a name. The format was the last undo step then. */
  takeBackFormat(letter: string): void {
    const typed = this.#history.undoStack.at(-1)?.editorState.read(textBeforeCaret) ?? "";
    const isFormatted = formatTyped(typed) === this.editor.read(textBeforeCaret);
    if (isFormatted && formatTyped(typed + letter) === null) this.editor.dispatchCommand(UNDO_COMMAND, undefined);
  }

  /** The page tells the editor of a moved caret a moment late; a quick key must not act on the old place. */
  syncSelection(): void {
    this.editor.update(() => this.#takePageSelection(), { discrete: true });
  }

  formatSelection(format: ComposerFormat): void {
    this.#mutateAndFocus(() => applyComposerFormat(format));
  }

  insertText(text: string): void {
    this.#mutateAndFocus(() => insertPlainText(text));
  }

  insertMarkdown(markdown: string): void {
    this.#mutateAndFocus(() => insertMarkdownAtSelection(markdown));
  }

  appendQuote(text: string): void {
    this.#mutateAndFocus(() => appendQuoteBlock(text));
  }

  insertCandidate(candidate: MentionCandidate): void {
    this.#mutateAndFocus(() => insertMention({ user_id: candidate.user_id, label: mentionCandidateName(candidate) }));
  }

  focus(mode: "preserve" | "end" = "preserve", selection?: RangeSelection | null): void {
    const element = this.getRootElement();
    if (!element) return;
    const wanted = mode === "end" ? null : (selection ?? this.#savedSelection);
    element.focus({ preventScroll: true });
    // An empty field has nowhere to scroll, and measuring its caret would lay the page out in the middle of an opening.
    const tag = this.#untouched ? SKIP_SCROLL_INTO_VIEW_TAG : undefined;
    this.editor.update(() => this.#select(wanted), { discrete: true, tag });
  }

  closeToolbar(): void {
    this.view.setState({ toolbarOpenedByKeyboard: false, toolbarDismissed: true });
    this.focus();
  }

  reset(): void {
    this.loadSnapshot(EMPTY_SNAPSHOT);
  }

  loadSnapshot(snapshot: ComposerSnapshot): void {
    // The usual way from one chat to the next: neither has a draft.
    if (snapshot.body === "" && this.#untouched && !this.#savedSelection?.format) {
      this.dropPendingWork();
      return this.view.setState({ toolbarOpenedByKeyboard: false });
    }
    // Marked as historic, so that the typing shortcuts don't take the loaded text for typed.
    this.#setContent(snapshot, [LOAD_TAG, HISTORIC_TAG]);
    this.editor.dispatchCommand(CLEAR_HISTORY_COMMAND, undefined);
    this.#history.current = { editor: this.editor, editorState: this.editor.getEditorState() };
    this.#untouched = snapshot.body === "";
  }

  replaceContent(snapshot: ComposerSnapshot): void {
    this.#setContent(snapshot, [HISTORY_PUSH_TAG]);
  }

  getSnapshot(): ComposerSnapshot {
    return this.editor.read(exportComposerMarkdown);
  }

  getRootElement(): HTMLElement | null {
    return this.editor.getRootElement();
  }

  #setContent(snapshot: ComposerSnapshot, tag: string[]): void {
    this.#savedSelection = null;
    this.dropPendingWork();
    this.editor.update(
      () => {
        $setCompositionKey(null);
        $setSelection(null);
        const blocks = importComposerMarkdown(snapshot);
        const root = $getRoot().clear();
        root.append(...(blocks.length > 0 ? blocks : [$createParagraphNode()]));
        if (this.#hasFocus()) root.selectEnd();
      },
      { discrete: true, tag },
    );
    this.view.setState({ mentionQuery: null, hasRange: false, toolbarOpenedByKeyboard: false });
  }

  #report({ dirtyElements, dirtyLeaves, tags }: UpdateListenerPayload): void {
    this.#trackSelection();
    if (dirtyElements.size === 0 && dirtyLeaves.size === 0) return;
    this.#untouched = false;

    const [first, second] = $getRoot().getChildren();
    this.view.setState({ isEmpty: !second && $isParagraphNode(first) && first.isEmpty() });

    const snapshot = exportComposerMarkdown();
    const changed = !sameSnapshot(snapshot, this.#reported);
    this.#reported = snapshot;
    if (!changed || tags.has(LOAD_TAG)) return;
    this.dropPendingWork();
    this.#submitted = null;
    this.#props.onChange(snapshot);
  }

  #trackSelection(): void {
    const selection = rangeSelection();
    if (!selection) return;
    const held = this.view.getState();
    const moved = !isSameRange(selection, this.#savedSelection);
    this.#savedSelection = selection.clone();

    // A picker that was closed with Escape stays closed until the caret moves.
    const mentionQuery = moved || held.mentionQuery !== null ? (findMentionQuery()?.query ?? null) : null;
    this.view.setState({
      hasRange: !selection.isCollapsed(),
      toolbarDismissed: held.toolbarDismissed && !moved,
      formatStates: Object.fromEntries(composerFormats.map(({ id }) => [id, formatStateOf(selection, id)])),
      mentionQuery,
      activeCandidate: mentionQuery === held.mentionQuery ? held.activeCandidate : 0,
    });
  }

  #takePageSelection(): void {
    const element = this.getRootElement();
    const page = element?.ownerDocument.getSelection();
    if (!element || !page || !this.#hasFocus()) return;
    if (!element.contains(page.anchorNode) || !element.contains(page.focusNode)) return;

    const held = rangeSelection();
    const taken = $createRangeSelectionFromDom(page, this.editor);
    if (!taken || isSameRange(taken, held)) return;
    taken.format = held?.format ?? 0;
    taken.style = held?.style ?? "";
    $setSelection(taken);
  }

  /** Falls back to the end of the document when the selection's nodes are gone. */
  #select(selection: RangeSelection | null): void {
    const isAttached = selection?.getStartEndPoints().every(({ key }) => $getNodeByKey(key)?.isAttached());
    if (selection && isAttached) $setSelection(selection.clone());
    else $getRoot().selectEnd();
  }

  #mutateAndFocus(change: () => void): void {
    this.mutate(change);
    this.focus();
  }

  /** A phone's keyboard composes every word, so what is chosen from a list or pasted often comes in the middle of one. */
  #endComposition(): void {
    if (!this.editor.isComposing() || !this.#hasFocus()) return;
    this.getRootElement()?.blur();
    this.getRootElement()?.focus({ preventScroll: true });
  }

  #acceptsChanges(): boolean {
    return !this.#props.disabled && !this.editor.isComposing();
  }

  #hasFocus(): boolean {
    const element = this.getRootElement();
    return element !== null && element === element.ownerDocument.activeElement;
  }
}

function isSameRange(a: RangeSelection | null, b: RangeSelection | null): boolean {
  return a !== null && b !== null && a.anchor.is(b.anchor) && a.focus.is(b.focus);
}
