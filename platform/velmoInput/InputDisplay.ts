/*
 * Plays mouse and keyboard input into an X display by way of the XTEST extension. open() connects,
 * looks for keycodes that carry no symbol and hands them to the constructor; after that, moves,
 * buttons, keys, wheel steps and text all end as fake events in #fake. Keys named by their code go
 * through a fixed table, while text borrows the spare keycodes and remaps them to the characters
 * it needs. Held keys and buttons are remembered so that letGo() can release them, and close()
 * takes the remapping back.
 */
import { setTimeout as delay } from "node:timers/promises";
import x11, { type Client, type Display, type RandR, type XTest } from "x11";

export interface DisplayArea {
  id: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Programs take up a changed keyboard in their own time. */
const KEYBOARD_CHANGE_MS = 60;
const PIXELS_OF_A_WHEEL_STEP = 50;
const WHEEL_BUTTONS = { dy: { back: 4, on: 5 }, dx: { back: 6, on: 7 } };

/** The codes of keyboard events in the order of the X server's numbers, each run from its first number on. */
const RUNS: [first: number, codes: string][] = [
  [9, "Escape Digit1 Digit2 Digit3 Digit4 Digit5 Digit6 Digit7 Digit8 Digit9 Digit0 Minus Equal Backspace"],
  [23, "Tab KeyQ KeyW KeyE KeyR KeyT KeyY KeyU KeyI KeyO KeyP BracketLeft BracketRight Enter"],
  [37, "ControlLeft KeyA KeyS KeyD KeyF KeyG KeyH KeyJ KeyK KeyL Semicolon Quote Backquote"],
  [50, "ShiftLeft Backslash KeyZ KeyX KeyC KeyV KeyB KeyN KeyM Comma Period Slash ShiftRight"],
  [64, "AltLeft Space"],
  [67, "F1 F2 F3 F4 F5 F6 F7 F8 F9 F10"],
  [95, "F11 F12"],
  [105, "ControlRight"],
  [108, "AltRight"],
  [110, "Home ArrowUp PageUp ArrowLeft ArrowRight End ArrowDown PageDown Insert Delete"],
  [133, "MetaLeft MetaRight"],
];

/**
 * The position in a run is added to the run's first number: `Tab` is 23 and `KeyQ` 24.
 */
const KEYCODES: ReadonlyMap<string, number> = new Map(
  RUNS.flatMap(([first, codes]) => codes.split(" ").map((code, index): [string, number] => [code, first + index])),
);

/** The mouse and the keyboard of an X display. */
export class InputDisplay {
  readonly #display: Display;
  readonly #test: XTest;
  readonly #screens: RandR | null;
  /** Numbers that no real key has. Each types the character that it was last given. */
  readonly #spareKeys: number[];
  /**
   * From a character to the spare key that types it now. A Map keeps the order of insertion, which
   * #giveKeysTo reads as the age of each assignment.
   */
  readonly #typedBy = new Map<string, number>();
  readonly #heldKeys = new Set<string>();
  readonly #heldButtons = new Set<number>();
  readonly #wheel = { dx: 0, dy: 0 };

  static async open(onEnd: () => void): Promise<InputDisplay> {
    const display = await answer<Display>((done) => x11.createClient({}, done));
    const { client } = display;
    client.on("end", onEnd);
    const test = await answer<XTest>((done) => client.require("xtest", done));
    // RandR may be missing: areas() then reports the whole screen as one area. Without XTEST,
    // open() fails.
    const screens = await answer<RandR>((done) => client.require("randr", done)).catch(() => null);
    const first = display.min_keycode;
    // Both ends count: 8 to 255 makes 248 keycodes.
    const count = display.max_keycode - first + 1;
    const symbols = await answer<number[][]>((done) => client.GetKeyboardMapping(first, count, done));
    const spareKeys = symbols.flatMap((row, index) => (row.every((symbol) => symbol === 0) ? [first + index] : []));
    const opened = new InputDisplay(display, test, screens, spareKeys);
    // Attached last, because the listener needs the finished object to let go of what is held
    // before the caller hears of the end.
    client.on("error", () => {
      opened.letGo();
      onEnd();
    });
    return opened;
  }

  constructor(display: Display, test: XTest, screens: RandR | null, spareKeys: number[]) {
    this.#display = display;
    this.#test = test;
    this.#screens = screens;
    this.#spareKeys = spareKeys;
  }

  async areas(): Promise<DisplayArea[]> {
    const [{ root, pixel_width: width, pixel_height: height }] = this.#display.screen;
    const screens = this.#screens;
    if (!screens) return [{ id: "0", x: 0, y: 0, width, height }];
    type Resources = { config_timestamp: number; crtcs: number[] };
    const resources = await answer<Resources>((done) => screens.GetScreenResourcesCurrent(root, done));
    const found = resources.crtcs.map(async (crtc) => {
      type Crtc = Omit<DisplayArea, "id"> & { mode: number };
      const area = await answer<Crtc>((done) => screens.GetCrtcInfo(crtc, resources.config_timestamp, done));
      return { id: String(crtc), x: area.x, y: area.y, width: area.width, height: area.height };
    });
    // A CRTC that drives no monitor has a width of 0.
    return (await Promise.all(found)).filter((area) => area.width > 0);
  }

  move(x: number, y: number): void {
    // For a motion event, a detail of 0 means that x and y are absolute.
    this.#fake(this.#test.MotionNotify, 0, x, y);
  }

  /** 0 is the main button. */
  setButton(button: number, down: boolean): void {
    // X counts buttons from 1, so button 0 is sent as 1 and button 2 as 3.
    this.#fake(down ? this.#test.ButtonPress : this.#test.ButtonRelease, button + 1);
    this.#heldButtons[down ? "add" : "delete"](button);
  }

  setKey(code: string, down: boolean): void {
    const key = KEYCODES.get(code);
    // An unknown code is dropped without an error and is not recorded as held.
    if (key === undefined) return;
    this.#fake(down ? this.#test.KeyPress : this.#test.KeyRelease, key);
    this.#heldKeys[down ? "add" : "delete"](code);
  }

  /** The display knows steps only, so what is left over waits for the next turn. */
  turnWheel(distance: { dx: number; dy: number }): void {
    for (const axis of ["dx", "dy"] as const) {
      // A dy of 120 makes 2.4 steps: button 5 is pressed twice and 0.4 stays. A dy of -30 after
      // that leaves -0.2 and presses nothing.
      this.#wheel[axis] += distance[axis] / PIXELS_OF_A_WHEEL_STEP;
      // Truncating goes towards zero, so both directions need a full step; rounding down would
      // turn -0.2 into a step back.
      const steps = Math.trunc(this.#wheel[axis]);
      this.#wheel[axis] -= steps;
      const button = WHEEL_BUTTONS[axis][steps > 0 ? "on" : "back"];
      for (let step = 0; step < Math.abs(steps); step++) this.#press(button, "Button");
    }
  }

  /** Whatever language the keyboard is set to. */
  async type(text: string, isWanted: () => boolean): Promise<void> {
    // Spreading splits by code point, so a character of two UTF-16 units stays whole and gets one
    // key.
    const characters = [...text];
    while (characters.length > 0) {
      const length = this.#reachOf(characters);
      const now = characters.splice(0, length);
      await this.#giveKeysTo(new Set(now));
      // Giving out keys may wait, and the text may have been called off meanwhile. Once this check
      // is passed, the batch is pressed to its end without a pause.
      if (!isWanted()) return;
      for (const character of now) this.#press(this.#typedBy.get(character) ?? 0, "Key");
    }
  }

  letGo(): void {
    // A Set may lose the entry being visited during a loop, so setKey can delete each code as it
    // releases it.
    for (const code of this.#heldKeys) this.setKey(code, false);
    for (const button of this.#heldButtons) this.setButton(button, false);
  }

  /** Settles once the display has done all that it was told. */
  async settle(): Promise<void> {
    await answer((done) => this.#client.GetInputFocus(done));
  }

  /** Leaves the keyboard as it was. */
  async close(): Promise<void> {
    // A spare key that was given out stays in this map under its latest character, so each
    // remapped key is reached.
    for (const key of this.#typedBy.values()) this.#client.ChangeKeyboardMapping(key, 1, [0]);
    await this.settle();
  }

  get #client(): Client {
    return this.#display.client;
  }

  /** How many of the next characters the spare keys suffice for. */
  #reachOf(characters: string[]): number {
    // With three spare keys, `hello` is cut after `hell`: the second `l` costs no key, and `o`
    // would be the fourth distinct character.
    const distinct = new Set<string>();
    const end = characters.findIndex((character) => distinct.add(character).size > this.#spareKeys.length);
    // At least 1, or type() would take nothing and loop for ever. With no spare key at all, that
    // one character leads to the error in #giveKeysTo.
    return end === -1 ? characters.length : Math.max(end, 1);
  }

  async #giveKeysTo(characters: Set<string>): Promise<void> {
    // Keys that already type a character of this batch must not be given away before it is
    // pressed.
    const taken = new Set([...characters].map((character) => this.#typedBy.get(character)));
    // Those that were given longest ago come first.
    const used = [...this.#typedBy.values()];
    const free = [...this.#spareKeys.filter((key) => !used.includes(key)), ...used].filter((key) => !taken.has(key));
    const missing = [...characters].filter((character) => !this.#typedBy.has(character));
    for (const [index, character] of missing.entries()) {
      const key = free[index];
      if (key === undefined) throw new Error("There is no key left to type with");
      // A key types one character at a time, so its former one is forgotten. The new entry goes to
      // the end of the map and counts as the youngest.
      for (const [former, its] of this.#typedBy) if (its === key) this.#typedBy.delete(former);
      this.#typedBy.set(character, key);
      // The same with and without Shift.
      this.#client.ChangeKeyboardMapping(key, 2, [symbolOf(character), symbolOf(character)]);
    }
    if (missing.length === 0) return;
    // The pause should begin only when the server has the new mapping, so the order of these two
    // waits matters.
    await this.settle();
    await delay(KEYBOARD_CHANGE_MS);
  }

  #press(detail: number, kind: "Key" | "Button"): void {
    this.#fake(this.#test[`${kind}Press`], detail);
    this.#fake(this.#test[`${kind}Release`], detail);
  }

  #fake(type: number, detail: number, x = 0, y = 0): void {
    this.#test.FakeInput(type, detail, 0, this.#display.screen[0].root, x, y);
  }
}

function symbolOf(character: string): number {
  const code = character.codePointAt(0) ?? 0;
  // Latin-1 characters are their own X symbols; others are the code point plus 0x1000000. `é`
  // gives 0xE9 and `€` gives 0x10020AC.
  return code < 0x100 ? code : 0x1000000 + code;
}

function answer<Value>(ask: (done: (error: Error | null, value: Value) => void) => void): Promise<Value> {
  return new Promise((resolve, reject) => ask((error, value) => (error ? reject(error) : resolve(value))));
}
