/*
 * Starts a virtual X server for a test and reads back where its pointer is and what is pressed.
 * startXDisplay waits until the server has named its display, connects a client to it, and then
 * asks the server afresh at each call of pointer() or held(). Disposing ends the client before the
 * server.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import x11, { type Display } from "x11";
import { findProgram } from "../../../scripts/chromium.ts";

/** The screen of a computer that nobody looks at. */
export interface XDisplay extends AsyncDisposable {
  /** For the environment of a program that should use it. */
  name: string;
  pointer(): Promise<{ x: number; y: number }>;
  /** How many keys and buttons are down. */
  held(): Promise<number>;
}

export const xServer = findProgram("Xvfb");

/** As large as the first screen of a host under test. */
const SCREEN = "1920x1080x24";
/**
 * Buttons 1 to 5 in the pointer's state. The lower bits are modifiers such as Shift, which would
 * otherwise be counted beside their keys.
 */
const BUTTONS_MASK = 0x1f00;

export async function startXDisplay(): Promise<XDisplay> {
  if (!xServer) throw new Error("There is no X server");
  const server = spawn(xServer, ["-displayfd", "3", "-screen", "0", SCREEN, "-nolisten", "tcp"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  // The server picks a free number itself and writes it to descriptor 3, the fourth entry of
  // `stdio`: `99` and a line break become `:99`.
  const [number] = (await once(server.stdio[3] as NodeJS.ReadableStream, "data")) as [Buffer];
  const name = `:${number.toString().trim()}`;
  const display = await new Promise<Display>((resolve, reject) =>
    x11.createClient({ display: name }, (error, opened) => (error ? reject(error) : resolve(opened))),
  );
  const { client, screen } = display;
  const look = () =>
    new Promise<{ rootX: number; rootY: number; keyMask: number }>((resolve, reject) =>
      client.QueryPointer(screen[0].root, (error, state) => (error ? reject(error) : resolve(state))),
    );

  return {
    name,
    async pointer() {
      const { rootX, rootY } = await look();
      return { x: rootX, y: rootY };
    },
    async held() {
      const { keyMask } = await look();
      const keys = await new Promise<Buffer>((resolve, reject) =>
        client.QueryKeymap((error, map) => (error ? reject(error) : resolve(map))),
      );
      // The keymap has one bit for each keycode, so one key and one button make 2.
      return bitsOf(keyMask & BUTTONS_MASK) + keys.reduce((sum, byte) => sum + bitsOf(byte), 0);
    },
    async [Symbol.asyncDispose]() {
      client.terminate();
      server.kill();
    },
  };
}

function bitsOf(mask: number): number {
  // 10 is `1010`, without zeros `11`, so 2; a mask of 0 leaves an empty text and gives 0.
  return mask.toString(2).replaceAll("0", "").length;
}
