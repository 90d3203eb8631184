import type { Rectangle } from "electron";
import type { Target } from "../chromium/chromium.ts";
import { unlessGone } from "../chromium/devTools.ts";

export type FrameState = "normal" | "minimized" | "maximized" | "fullscreen";

/** Time for the window manager to finish a change, before the window is asked where it stands. */
const SETTLE_MS = 300;

/** Chromium's own window. The host expects every change to hold at once; here they are carried out in order. */
export class WindowFrame {
  readonly #target: Promise<Target>;
  #work: Promise<unknown> = Promise.resolve();
  #state: FrameState = "normal";
  #changes = 0;
  #lookTimer: NodeJS.Timeout | undefined;

  constructor(target: Promise<Target>) {
    this.#target = target;
  }

  setState(state: FrameState): void {
    if (state === this.#state) return;
    // Chromium leaves each of the other states only for the normal one.
    if (this.#state !== "normal") this.#change(() => ({ windowState: "normal" }));
    if (state !== "normal") this.#change(() => ({ windowState: state }));
    this.#state = state;
  }

  /** The bounds are worked out when their turn comes, since the displays are unknown until Chromium runs. */
  setBounds(bounds: () => Rectangle): void {
    const state = this.#state;
    this.setState("normal");
    this.#change(() => {
      const { x, y, width, height } = bounds();
      return { left: x, top: y, width, height };
    });
    this.setState(state);
  }

  bringToFront(): void {
    this.#queue(({ page }) => page.send("Page.bringToFront"));
  }

  /** Finds out what the user has done with the window. */
  look(report: (state: FrameState, bounds: Rectangle) => void): void {
    clearTimeout(this.#lookTimer);
    const changes = this.#changes;
    const ask = async ({ id, browser }: Target) => {
      const { bounds } = await browser.send("Browser.getWindowForTarget", { targetId: id });
      if (changes !== this.#changes) return this.look(report);
      const { left = 0, top = 0, width = 0, height = 0, windowState = "normal" } = bounds;
      this.#state = windowState;
      report(windowState, { x: left, y: top, width, height });
    };
    this.#lookTimer = setTimeout(() => this.#queue(ask), SETTLE_MS).unref();
  }

  #change(bounds: () => { windowState: FrameState } | { left: number; top: number }): void {
    this.#changes += 1;
    this.#queue(async ({ id, browser }) => {
      const { windowId } = await browser.send("Browser.getWindowForTarget", { targetId: id });
      await browser.send("Browser.setWindowBounds", { windowId, bounds: bounds() });
    });
  }

  #queue(step: (target: Target) => Promise<unknown>): void {
    this.#work = this.#work.then(async () => step(await this.#target)).catch(unlessGone);
  }
}
