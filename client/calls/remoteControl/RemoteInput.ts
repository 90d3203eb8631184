import { remoteKeyCodes, type UserInput } from "../../../shared/remoteControl/inputs.ts";
import { textPieces } from "./remoteInputRules.ts";

type KeyPress = Pick<
  KeyboardEvent,
  "code" | "key" | "repeat" | "ctrlKey" | "altKey" | "metaKey" | "isComposing" | "getModifierState"
>;

const MODIFIER = /^(Shift|Control|Alt|Meta)/;
/** What comes of these is a text. */
const COMPOSING_KEYS = ["Process", "Dead"];

/** What is held down on the remote computer, and what of the own keyboard goes there as keys and what as text. */
export class RemoteInput {
  readonly #send: (input: UserInput) => void;
  readonly #pressedKeys = new Set<string>();
  #engaged = false;

  constructor(send: (input: UserInput) => void) {
    this.#send = send;
  }

  engage(): void {
    this.#engaged = true;
  }

  /** Lets go of everything. False if that has been done: the focus leaves while the reason is still being handled. */
  pause(): boolean {
    const wasEngaged = this.#engaged;
    this.#engaged = false;
    if (wasEngaged) this.release();
    return wasEngaged;
  }

  release(): void {
    this.#pressedKeys.clear();
    this.#send({ type: "release" });
  }

  press(codes: readonly string[]): void {
    for (const code of codes) this.#sendKey(code, true);
  }

  /** False leaves the key to the text that it types. `inChord` says that modifiers are held there already. */
  keyDown(event: KeyPress, inChord: boolean): boolean {
    const { code, key } = event;
    if (event.isComposing || COMPOSING_KEYS.includes(key)) return false;
    if (key === "AltGraph") {
      // Windows reports it as Control and Alt, and neither is meant.
      if (this.#pressedKeys.delete("ControlLeft")) this.#sendKey("ControlLeft", false);
      return false;
    }
    const typesText = [...key].length === 1;
    const isChord =
      inChord || event.metaKey || ((event.ctrlKey || event.altKey) && !event.getModifierState("AltGraph"));
    if (!remoteKeyCodes.has(code) || (typesText && !isChord)) return false;
    // Enter goes on repeating after it has taken the keyboard there.
    if (event.repeat && !this.#pressedKeys.has(code) && !MODIFIER.test(code)) return true;
    this.#pressedKeys.add(code);
    this.#sendKey(code, true);
    return true;
  }

  /** False if the key was never pressed there. */
  keyUp(code: string): boolean {
    if (!this.#pressedKeys.has(code)) return false;
    // While Command is held, a Mac does not tell when other keys are let go.
    const forgotten = code.startsWith("Meta") ? [...this.#pressedKeys].filter((held) => !MODIFIER.test(held)) : [];
    for (const released of [...forgotten, code]) {
      this.#pressedKeys.delete(released);
      this.#sendKey(released, false);
    }
    return true;
  }

  type(text: string): void {
    for (const piece of textPieces(text)) this.#send({ type: "text", text: piece });
  }

  pressTogether(keys: readonly string[]): void {
    this.release();
    this.press(keys);
    for (const code of keys.toReversed()) this.#sendKey(code, false);
  }

  #sendKey(code: string, down: boolean): void {
    this.#send({ type: "key", code, down });
  }
}
