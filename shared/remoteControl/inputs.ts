import { isRecord } from "../untrusted.ts";

/** A place on the shared screen, as shares of its picture from the top left corner. */
interface Place {
  x: number;
  y: number;
}

export type PointerMove = { type: "move" } & Place;
/** 0 is the main button, 1 the middle one, 2 the secondary one. */
type ButtonChange = { type: "button"; button: number; down: boolean } & Place;
/** In pixels. A positive `dy` scrolls down. */
type WheelTurn = { type: "wheel"; dx: number; dy: number } & Place;
/** Physical keys, whatever they type on the remote computer. */
type KeyChange = { type: "key"; code: string; down: boolean };
type TypedText = { type: "text"; text: string };
/** Lets go of every key and button. */
type Release = { type: "release" };

/** What a person does to the remote computer. */
export type UserInput = PointerMove | ButtonChange | WheelTurn | KeyChange | TypedText | Release;

/** Counts moves, buttons and releases: a move may arrive after a release that came later. */
type Numbered = { position: number };

/** What the two computers say to each other. What the controller says carries the last challenge that it was given. */
export type RemoteControlInput = { challenge?: string } & (
  | ((PointerMove | ButtonChange | Release) & Numbered)
  | WheelTurn
  | KeyChange
  | TypedText
  | { type: "stop" }
  | { type: "heartbeat"; challenge: string }
);

const LETTERS = [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"];
const DIGITS = [..."0123456789"];
const FUNCTION_KEYS = Array.from({ length: 12 }, (_, index) => `F${index + 1}`);
const NAMED_KEYS =
  "Enter Escape Backspace Tab Space Delete Insert Home End PageUp PageDown ArrowUp ArrowDown ArrowLeft ArrowRight " +
  "ShiftLeft ShiftRight ControlLeft ControlRight AltLeft AltRight MetaLeft MetaRight " +
  "Minus Equal BracketLeft BracketRight Backslash Semicolon Quote Backquote Comma Period Slash";

/** The only keys that can be pressed from afar, as keyboard events name them. */
export const KEY_CODES: readonly string[] = Object.freeze([
  ...LETTERS.map((letter) => `Key${letter}`),
  ...DIGITS.map((digit) => `Digit${digit}`),
  ...FUNCTION_KEYS,
  ...NAMED_KEYS.split(" "),
]);

export const remoteKeyCodes: ReadonlySet<string> = new Set(KEY_CODES);

const MAX_WHEEL_PX = 1000;
const MAX_TEXT_LENGTH = 256;
const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f]/g;
const CHALLENGE = /^[\w-]{16,64}$/;

export function withoutControlCharacters(text: string): string {
  return text.replace(CONTROL_CHARACTERS, "");
}

/** Nothing is converted, and further fields do no harm. */
export function validInput(value: unknown): value is RemoteControlInput {
  if (!isRecord(value)) return false;
  const isPlace = isShare(value.x) && isShare(value.y);
  switch (value.type) {
    case "move":
      return isPlace && isPosition(value.position);
    case "button":
      return isPlace && isPosition(value.position) && isButton(value.button) && typeof value.down === "boolean";
    case "wheel":
      return isPlace && isWheelDistance(value.dx) && isWheelDistance(value.dy);
    case "key":
      return typeof value.code === "string" && remoteKeyCodes.has(value.code) && typeof value.down === "boolean";
    case "text":
      return isTypeable(value.text);
    case "release":
      return isPosition(value.position);
    case "heartbeat":
      return typeof value.challenge === "string" && CHALLENGE.test(value.challenge);
    default:
      return value.type === "stop";
  }
}

function isShare(value: unknown): boolean {
  return typeof value === "number" && value >= 0 && value <= 1;
}

function isPosition(value: unknown): boolean {
  return Number.isSafeInteger(value) && Number(value) > 0;
}

function isButton(value: unknown): boolean {
  return value === 0 || value === 1 || value === 2;
}

function isWheelDistance(value: unknown): boolean {
  return typeof value === "number" && Math.abs(value) <= MAX_WHEEL_PX;
}

function isTypeable(value: unknown): boolean {
  if (typeof value !== "string" || value.length === 0 || value.length > MAX_TEXT_LENGTH) return false;
  return withoutControlCharacters(value) === value;
}
