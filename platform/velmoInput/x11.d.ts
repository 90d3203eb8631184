/** Of the X Window library, what the input program uses. */
declare module "x11" {
  // The value counts only when the error is null.
  type Answer<Value> = (error: Error | null, value: Value) => void;

  export interface Client {
    min_keycode: number;
    max_keycode: number;
    on(event: "error" | "end", listener: (error?: Error) => void): void;
    /**
     * The overloads tie each extension's name to its type, so callers need no cast.
     */
    require(name: "xtest", callback: Answer<XTest>): void;
    require(name: "randr", callback: Answer<RandR>): void;
    /** Anything that is answered tells that all before it has been done. */
    GetInputFocus(callback: Answer<unknown>): void;
    /**
     * Gives one row of symbols for each keycode, beginning with `first`.
     */
    GetKeyboardMapping(first: number, count: number, callback: Answer<number[][]>): void;
    /**
     * `symbols` holds `symbolsPerKey` entries for each key, so two symbols at 2 per key change a
     * single key.
     */
    ChangeKeyboardMapping(first: number, symbolsPerKey: number, symbols: number[]): void;
    QueryPointer(root: number, callback: Answer<{ rootX: number; rootY: number; keyMask: number }>): void;
    QueryKeymap(callback: Answer<Buffer>): void;
    terminate(): void;
  }

  export interface Display {
    client: Client;
    min_keycode: number;
    max_keycode: number;
    /**
     * A tuple of one, so that `screen[0]` needs no check for undefined.
     */
    screen: [{ root: number; pixel_width: number; pixel_height: number }];
  }

  export interface XTest {
    KeyPress: number;
    KeyRelease: number;
    ButtonPress: number;
    ButtonRelease: number;
    MotionNotify: number;
    /**
     * `detail` depends on `type`: a keycode, a button number counted from 1, or for motion whether
     * the place is relative.
     */
    FakeInput(type: number, detail: number, delay: number, root: number, x: number, y: number): void;
  }

  export interface RandR {
    GetScreenResourcesCurrent(root: number, callback: Answer<{ config_timestamp: number; crtcs: number[] }>): void;
    GetCrtcInfo(
      crtc: number,
      time: number,
      callback: Answer<{ x: number; y: number; width: number; height: number; mode: number }>,
    ): void;
  }

  const x11: { createClient(options: { display?: string }, callback: Answer<Display>): Client };
  export default x11;
}
