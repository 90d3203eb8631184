/*
 * Shows a notification by entering it in a shared set and, outside tests, by having a page of
 * Chromium display a web notification. `show` announces it first; the page's answer then leads to
 * `click` or `close`. Both paths end in `close`, where removal from the set decides whether
 * anything is left to do.
 */
import type { NotificationConstructorOptions } from "electron";
import { randomUUID } from "node:crypto";
import { EventEmitter } from "node:events";
import { unlessGone } from "../chromium/devTools.ts";
import { underTest } from "../mode.ts";
import { findPage } from "../windows/openWindows.ts";
import type { WebContents } from "../windows/WebContents.ts";
import { nativeImage } from "./nativeImage.ts";

/** A person gets it as a web notification of the first window; a test finds it among those that are shown. */
export class Notification extends EventEmitter {
  static readonly shown = new Set<Notification>();

  readonly options: NotificationConstructorOptions;
  readonly #tag = randomUUID();
  #page: WebContents | undefined;

  static isSupported(): boolean {
    return true;
  }

  constructor(options: NotificationConstructorOptions) {
    super();
    this.options = options;
  }

  show(): void {
    Notification.shown.add(this);
    this.emit("show");
    if (underTest) return;
    this.#showInChromium()
      .catch(unlessGone)
      .then((clicked) => (clicked ? this.click() : this.close()));
  }

  close(): void {
    // Closing here makes the page's notification close too, and its answer leads back to this
    // method. The second call finds nothing to delete, so "close" is emitted once per showing.
    if (!Notification.shown.delete(this)) return;
    this.#page?.world.run((tag) => dispatchEvent(new Event(tag)), this.#tag).catch(unlessGone);
    this.emit("close", {});
  }

  /** For the stand-in itself. */
  click(): void {
    this.emit("click");
    this.close();
  }

  async #showInChromium(): Promise<boolean | undefined> {
    // Without a page the calls below yield undefined, which `show` treats as not clicked, so the
    // notification closes again.
    const page = (this.#page = findPage(() => true));
    const { title = "", body, silent, icon } = this.options;
    const iconUrl = typeof icon === "string" ? nativeImage.createFromPath(icon).toDataURL() : undefined;
    await page?.grant("notifications");
    // `close` may have run while the grant was awaited. Its event found no listener in the page
    // then, so a notification created now would stay.
    if (!Notification.shown.has(this)) return false;
    return page?.world.run(showAndAwaitClick, { title, body, silent, icon: iconUrl, tag: this.#tag });
  }
}

/** Runs in the page. An event named like the tag takes the notification back. */
function showAndAwaitClick({
  title,
  ...options
}: NotificationOptions & { title: string; tag: string }): Promise<boolean> {
  const notification = new window.Notification(title, options);
  addEventListener(options.tag, () => notification.close(), { once: true });
  return new Promise((resolve) => {
    // A click settles the promise first, so the closing that follows cannot turn the answer into
    // false.
    notification.onclick = () => resolve(true);
    notification.onclose = notification.onerror = () => resolve(false);
  });
}
