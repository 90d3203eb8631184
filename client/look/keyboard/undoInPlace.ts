type TextField = HTMLInputElement | HTMLTextAreaElement;

interface History {
  present: string;
  past: string[];
  future: string[];
  /** The last edit, which the next one may continue. */
  type: string;
  at: number;
  caret: number | null;
  /** What the past becomes once the edit under way is done. */
  nextPast?: string[] | undefined;
}

const FIELDS = "input, textarea, [contenteditable]";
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
  const { target, inputType: type, timeStamp: at } = event;
  if (type.startsWith("history")) return stepByMenu(event);
  if (!isTextField(target)) return;
  const history = historyOf(target);
  const { past, present } = history;
  const isAtCaret = target.selectionStart === history.caret && target.selectionEnd === history.caret;
  const goesOn = isAtCaret && type === history.type && !type.startsWith("insertFrom") && at - history.at < PAUSE_MS;
  Object.assign(history, { type, at, nextPast: goesOn ? past : [...past, present].slice(-MAX_STEPS) });
}

/** What comes without an edit was written by the program. */
function afterEdit({ target }: Event): void {
  const history = target && histories.get(target);
  if (!history?.nextPast) return;
  const { value: present, selectionEnd: caret } = target as TextField;
  Object.assign(history, { present, caret, past: history.nextPast, future: [], nextPast: undefined });
}

function stepByKey(event: KeyboardEvent): void {
  const { target, key, ctrlKey, metaKey, altKey, shiftKey, isComposing } = event;
  if (!(ctrlKey || metaKey) || altKey || isComposing || !isTextField(target)) return;
  // Also in a Russian layout, where the keys type other letters.
  const isZ = /^[zя]$/i.test(key);
  if (!isZ && (shiftKey || !/^[yн]$/i.test(key))) return;
  if (step(target, isZ && !shiftKey)) event.preventDefault();
}

/** Also by a key for which there is no step. */
function stepByMenu(event: InputEvent): void {
  const { activeElement } = document;
  const field = activeElement?.matches(FIELDS) ? activeElement : event.target;
  if (!field || (field === event.target && !histories.has(field))) return;
  event.preventDefault();
  event.stopPropagation();
  if (isTextField(field)) step(field, event.inputType === "historyUndo");
}

function step(field: TextField, isUndo: boolean): boolean {
  // From the menu, or with the focus on a button.
  field.focus();
  if (field.readOnly || document.activeElement !== field) return false;
  const history = historyOf(field);
  const { past, present, future } = history;
  const next = (isUndo ? past : future).pop();
  if (next === undefined) return false;
  (isUndo ? future : past).push(present);
  Object.assign(history, { type: "", nextPast: undefined });
  write(field, next);
  // Some fields put what they are given into a form of their own.
  history.present = field.value;
  return true;
}

/** The caret ends where the change was. */
function write(field: TextField, text: string): void {
  const { value } = field;
  const shorter = Math.min(value.length, text.length);
  let start = 0;
  while (start < shorter && value[start] === text[start]) start++;
  let tail = 0;
  while (tail < shorter - start && value.at(-1 - tail) === text.at(-1 - tail)) tail++;
  field.setRangeText(text.slice(start, text.length - tail), start, value.length - tail, "end");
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
  if (known?.present === field.value) return known;
  const history = { present: field.value, past: [], future: [], type: "", at: 0, caret: null };
  histories.set(field, history);
  return history;
}

/** Those for numbers and dates tell of no caret. */
function isTextField(target: EventTarget | null): target is TextField {
  return (
    target instanceof HTMLTextAreaElement ||
    (target instanceof HTMLInputElement && target.selectionStart !== null && target.type !== "password")
  );
}
