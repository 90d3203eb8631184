/*
 * Keeps the tooltip, title and menu last set by the host, and makes the newest tray available as
 * `Tray.current`.
 */
import { EventEmitter } from "node:events";
import type { Menu } from "./Menu.ts";

/** Never drawn. */
export class Tray extends EventEmitter {
  static current: Tray | undefined;

  toolTip = "";
  title = "";
  menu: Menu | undefined;

  constructor() {
    super();
    Tray.current = this;
  }

  setToolTip(toolTip: string): void {
    this.toolTip = toolTip;
  }

  setTitle(title: string): void {
    this.title = title;
  }

  setContextMenu(menu: Menu): void {
    this.menu = menu;
  }
}
