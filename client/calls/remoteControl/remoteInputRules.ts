import { withoutControlCharacters } from "../../../shared/remoteControl/inputs.ts";
import { clamp } from "../../../shared/untrusted.ts";

interface Place {
  x: number;
  y: number;
}

type Box = Pick<DOMRect, "left" | "top" | "width" | "height">;

export const MAC_PLATFORM = "desktop-macos";

const MAX_WHEEL_PX = 1000;
/** Of a line, and of a page. */
const WHEEL_UNITS_PX = [1, 16, 500];
const MAX_PIECE_LENGTH = 128;

/** A point of the page as shares of the picture, which stands in the middle of its box. Null beside the picture. */
export function mapPointToVideoFrame(
  rect: Box,
  videoWidth: number,
  videoHeight: number,
  clientX: number,
  clientY: number,
  holdInside = false,
): Place | null {
  if (Math.min(videoWidth, videoHeight, rect.width, rect.height) <= 0) return null;
  const scale = Math.min(rect.width / videoWidth, rect.height / videoHeight);
  const share = (offset: number, box: number, video: number) => (offset - (box - video * scale) / 2) / (video * scale);
  const x = share(clientX - rect.left, rect.width, videoWidth);
  const y = share(clientY - rect.top, rect.height, videoHeight);
  const inside = { x: clamp(x, 0, 1), y: clamp(y, 0, 1) };
  return holdInside || (inside.x === x && inside.y === y) ? inside : null;
}

export function wheelPixels({ deltaX, deltaY, deltaMode }: Pick<WheelEvent, "deltaX" | "deltaY" | "deltaMode">) {
  const pixels = (distance: number) => clamp(distance * (WHEEL_UNITS_PX[deltaMode] ?? 1), -MAX_WHEEL_PX, MAX_WHEEL_PX);
  return { dx: pixels(deltaX), dy: pixels(deltaY) };
}

/** What was typed, in pieces that an input can hold. No character is cut in two. */
export function textPieces(text: string): string[] {
  const pieces: string[] = [];
  let piece = "";
  for (const character of withoutControlCharacters(text)) {
    if (piece.length + character.length > MAX_PIECE_LENGTH) {
      pieces.push(piece);
      piece = "";
    }
    piece += character;
  }
  return piece ? [...pieces, piece] : pieces;
}

/** Keys that the own system would keep for itself. */
export function keyboardOf(platform: string) {
  const isMac = platform === MAC_PLATFORM;
  const command = isMac ? "MetaLeft" : "ControlLeft";
  return {
    name: isMac ? "macOS" : "Windows",
    modifiers: [
      { code: "ControlLeft", label: "Ctrl" },
      { code: "AltLeft", label: isMac ? "⌥" : "Alt" },
      { code: "ShiftLeft", label: "Shift" },
      { code: "MetaLeft", label: isMac ? "⌘" : "Win" },
    ],
    chords: [
      { label: "Выделить всё", keys: [command, "KeyA"] },
      { label: "Отменить", keys: [command, "KeyZ"] },
      { label: "Сменить окно", keys: [isMac ? "MetaLeft" : "AltLeft", "Tab"] },
      { label: "Удалённый Esc", keys: ["Escape"], title: "Отправить Esc на удалённый компьютер" },
    ],
  };
}
