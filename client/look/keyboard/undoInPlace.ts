type TextField = HTMLInputElement | HTMLTextAreaElement;

/** A text and what is selected in it. */
interface Content {
  text: string;
  start: number;
  end: number;
}

interface Edit {
  type: string;
  at: number;
  /** All that can be gone back to after it. */
  past: Content[];
}

/** Of one field, with its last edit, which the next one may continue. */
interface History extends Edit {
  present: Content;
  future: Content[];
  /** It may still be refused. */
  underWay?: Edit | undefined;
}

const PAUSE_MS = 1000;
const MAX_STEPS = 100;

const histories = new WeakMap<EventTarget, History>();

/**
 * Some browsers have one history for all fields, so an undo in a search would go on in the form beside it. Here each
 * text field has its own. An editor has one, too, and other fields keep the browser's, as long as that stays in them.
 */
export function undoInPlace(): void {
  addEventListener("beforeinput", beforeEdit, { capture: true });
  addEventListener("input", afterEdit);
  addEventListener("keydown", stepByKey, { capture: true });
}

function beforeEdit(event: InputEvent): void {
  const { target, inputType: type, timeStamp: at, isComposing } = event;
  if (type.startsWith("history")) return stepByMenu(event);
  if (!isTextField(target)) return;
  const history = historyOf(target);
  const { past, present } = history;
  const before = contentOf(target);
  // What is being composed is replaced by every letter.
  const isAtCaret = before.end === present.end && (before.start === before.end || isComposing);
  const goesOn = isAtCaret && type === history.type && !type.startsWith("insertFrom") && at - history.at < PAUSE_MS;
  history.underWay = {
    // A new line begins a step, and what is typed there continues it.
    type: type === "insertLineBreak" ? "insertText" : type,
    at,
    past: goesOn ? past : [...past, before].slice(-MAX_STEPS),
  };
}

/** What comes without an edit was written by the program. */
function afterEdit({ target }: Event): void {
  const history = target && histories.get(target);
  if (!history?.underWay) return;
  const present = contentOf(target as TextField);
  if (present.text !== history.present.text) Object.assign(history, history.underWay, { present, future: [] });
  history.underWay = undefined;
}

function stepByKey(event: KeyboardEvent): void {
  const { target, key, ctrlKey, metaKey, altKey, shiftKey, isComposing } = event;
  if (!(ctrlKey || metaKey) || altKey || isComposing || !isTextField(target)) return;
  // Also in a Russian layout, where the keys type other letters.
  const isZ = /^[zя]$/i.test(key);
  if (!isZ && (shiftKey || !/^[yн]$/i.test(key))) return;
  if (step(target, isZ && !shiftKey)) event.preventDefault();
}

/**
 * Also by a key for which there is no step. The browser's last step may be one of another field, which stays as it is:
 * an editor that has the focus is asked for its own instead.
 */
function stepByMenu(event: InputEvent): void {
  const { activeElement } = document;
  if (activeElement === event.target && !isTextField(activeElement)) return;
  event.preventDefault();
  event.stopPropagation();
  if (isTextField(activeElement)) step(activeElement, event.inputType === "historyUndo");
  else activeElement?.dispatchEvent(new InputEvent(event.type, event));
}

function step(field: TextField, isUndo: boolean): boolean {
  // It may have been disabled a moment ago.
  if (field.matches(":read-only")) return false;
  const history = historyOf(field);
  const { past, present, future } = history;
  const next = (isUndo ? past : future).pop();
  if (next === undefined) return false;
  (isUndo ? future : past).push(present);
  Object.assign(history, { type: "", underWay: undefined });
  write(field, next);
  // Some fields put what they are given into a form of their own.
  history.present = contentOf(field);
  return true;
}

function write(field: TextField, { text, start, end }: Content): void {
  field.setRangeText(text, 0, field.value.length);
  field.setSelectionRange(start, end);
  field.dispatchEvent(new InputEvent("input", { bubbles: true }));
  if (document.activeElement === field) showCaret(field);
}

/** Only a field that takes the focus scrolls to its caret. Nobody else has to hear of that. */
function showCaret(field: TextField): void {
  const unheard = new AbortController();
  for (const type of ["blur", "focusout", "focus", "focusin"])
    addEventListener(type, (event) => event.stopImmediatePropagation(), { capture: true, signal: unheard.signal });
  field.blur();
  field.focus();
  unheard.abort();
}

/** An undo must not bring back what belonged to the record that the field has shown before. */
function historyOf(field: TextField): History {
  const known = histories.get(field);
  if (known?.present.text === field.value) return known;
  const history = { present: contentOf(field), past: [], future: [], type: "", at: 0 };
  histories.set(field, history);
  return history;
}

function contentOf({ value: text, selectionStart, selectionEnd }: TextField): Content {
  return { text, start: selectionStart ?? 0, end: selectionEnd ?? 0 };
}

/** Those for numbers and dates tell of no caret. */
function isTextField(target: EventTarget | null): target is TextField {
  return (
    target instanceof HTMLTextAreaElement ||
    (target instanceof HTMLInputElement && target.selectionStart !== null && target.type !== "password")
  );
}
