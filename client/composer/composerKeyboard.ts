import { $getRoot } from "lexical";
import { isDesktop } from "../core/desktop/bridge.ts";
import { type ComposerController, wantsToolbar } from "./ComposerController.ts";
import {
  dropTypedMarker,
  endHeadingOnEnter,
  exitCodeBlock,
  exitQuoteWithParagraph,
  newListItemOnEnter,
  quoteLineOnSpace,
  startCodeBlockAtFence,
  startTaskOnSpace,
} from "./editing/blockRules.ts";
import { composerFormats } from "./editing/composerFormats.ts";
import { expectPlainPaste } from "./paste/composerPaste.ts";
import { pasteAsPlainText } from "./paste/pasteAsPlainText.ts";

/** Answers true when it has used the key up. */
type KeyRule = (event: KeyboardEvent, composer: ComposerController) => boolean;

/** The first that takes a key wins, so Escape closes the picker, then the toolbar, then the edit. */
const KEY_RULES: KeyRule[] = [openToolbar, pastePlainly, steerPicker, escape, editLast, format, space, enter];

/** Some engines send the Enter that confirms a composition after its end, marked only by this code. */
const COMPOSITION_KEY_CODE = 229;

/** Runs before the editor sees the key. */
export function handleComposerKey(event: KeyboardEvent, composer: ComposerController): void {
  const composing = event.isComposing || event.keyCode === COMPOSITION_KEY_CODE || composer.editor.isComposing();
  if (composer.props.disabled || composing) return;
  if (!event.ctrlKey && !event.metaKey && event.key.length === 1) composer.takeBackFormat(event.key);
  if (!KEY_RULES.some((rule) => rule(event, composer))) return;
  event.preventDefault();
  event.stopPropagation();
}

function openToolbar(event: KeyboardEvent, composer: ComposerController): boolean {
  if (!event.altKey || event.key !== "F10") return false;
  composer.syncSelection();
  composer.view.setState(({ toolbarFocusRequests }) => ({
    toolbarOpenedByKeyboard: true,
    toolbarDismissed: false,
    toolbarFocusRequests: toolbarFocusRequests + 1,
  }));
  return true;
}

function pastePlainly(event: KeyboardEvent, composer: ComposerController): boolean {
  if (shortcutOf(event) !== "Ctrl+Shift+V") return false;
  if (isDesktop()) void pasteAsPlainText(composer);
  else expectPlainPaste(composer);
  return isDesktop();
}

function steerPicker({ key, shiftKey }: KeyboardEvent, composer: ComposerController): boolean {
  const { props, view } = composer;
  if (!props.mentionEnabled || view.getState().mentionQuery === null) return false;
  if (key === "Escape") {
    view.setState({ mentionQuery: null });
    return true;
  }

  const last = (props.mentionCandidates?.length ?? 0) - 1;
  const active = Math.min(view.getState().activeCandidate, last);
  const candidate = props.mentionCandidates?.[active];
  // In a group that has just been opened nobody is known yet, and half a name would be sent.
  if (!candidate) return key === "Enter" && !shiftKey && Boolean(props.mentionMembersPending);
  if (key === "Enter" || key === "Tab") composer.insertCandidate(candidate);
  else if (key === "ArrowUp") view.setState({ activeCandidate: Math.max(active - 1, 0) });
  else if (key === "ArrowDown") {
    if (active === last && props.mentionCandidatesHasMore) props.onLoadMoreMentionCandidates?.();
    view.setState({ activeCandidate: Math.min(active + 1, last) });
  } else return false;
  return true;
}

function escape(event: KeyboardEvent, composer: ComposerController): boolean {
  if (event.key !== "Escape") return false;
  composer.syncSelection();
  if (wantsToolbar(composer.view.getState())) composer.closeToolbar();
  else if (composer.props.canCancelEdit) composer.props.onCancelEdit?.();
  else return false;
  return true;
}

function editLast(event: KeyboardEvent, { props, editor }: ComposerController): boolean {
  if (event.key !== "ArrowUp" || event.shiftKey || !props.canRequestEditLast) return false;
  if (editor.read(() => $getRoot().getTextContent().trim()) !== "") return false;
  props.onRequestEditLast?.();
  return true;
}

function format(event: KeyboardEvent, composer: ComposerController): boolean {
  const pressed = shortcutOf(event);
  const chosen = composerFormats.find(({ shortcut }) => shortcut === pressed);
  if (chosen) composer.formatSelection(chosen.id);
  return chosen !== undefined;
}

function space(event: KeyboardEvent, composer: ComposerController): boolean {
  return (
    event.key === " " &&
    !event.ctrlKey &&
    !event.metaKey &&
    !event.altKey &&
    composer.tryRule(() => quoteLineOnSpace() || dropTypedMarker() || startTaskOnSpace())
  );
}

function enter(event: KeyboardEvent, composer: ComposerController): boolean {
  if (event.key !== "Enter") return false;
  const { enterInsertsNewline, canSubmit } = composer.props;
  composer.syncSelection();
  if (event.shiftKey || (enterInsertsNewline && !event.ctrlKey && !event.metaKey)) {
    return composer.tryRule(
      () =>
        exitQuoteWithParagraph(false) ||
        newListItemOnEnter() ||
        endHeadingOnEnter() ||
        startCodeBlockAtFence() ||
        exitCodeBlock(),
    );
  }
  // A fence alone is no message yet.
  if (canSubmit && composer.tryRule(startCodeBlockAtFence)) return true;
  // A held key would go on with the next text in the field, such as the draft that comes back after an edit.
  if (canSubmit && !event.repeat) composer.submitByKey(event);
  return canSubmit;
}

/** "Ctrl+Shift+X", with Cmd counting as Ctrl. In a Russian layout the letter is that of the physical key. */
function shortcutOf({ ctrlKey, metaKey, altKey, shiftKey, key, code }: KeyboardEvent): string {
  if (!(ctrlKey || metaKey) || altKey) return "";
  const letter = /^[ -~]$/.test(key) ? key.toUpperCase() : code.replace("Key", "");
  return `Ctrl+${shiftKey ? "Shift+" : ""}${letter}`;
}
