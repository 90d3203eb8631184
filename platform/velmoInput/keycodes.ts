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

export const KEYCODES: ReadonlyMap<string, number> = new Map(
  RUNS.flatMap(([first, codes]) => codes.split(" ").map((code, index): [string, number] => [code, first + index])),
);
