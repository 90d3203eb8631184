import type { MenuItemConstructorOptions } from "electron";

/** Never drawn. Its entries can be read, and chosen by their label. */
export class Menu {
  static applicationMenu: Menu | undefined;
  static lastPopup: Menu | undefined;

  readonly #entries: MenuItemConstructorOptions[];

  static buildFromTemplate(template: MenuItemConstructorOptions[]): Menu {
    return new Menu(template);
  }

  static setApplicationMenu(menu: Menu): void {
    Menu.applicationMenu = menu;
  }

  constructor(template: MenuItemConstructorOptions[]) {
    this.#entries = withSubmenus(template);
  }

  popup(): void {
    Menu.lastPopup = this;
  }

  // The rest is for the stand-in itself.

  labels(): string[] {
    return this.#entries.flatMap(({ label }) => label ?? []);
  }

  /** Entries with a role are the real shell's work, and cannot be chosen. */
  choose(label: string): void {
    const entry = this.#entries.find((candidate) => candidate.label === label && candidate.enabled !== false);
    if (!entry?.click) throw new Error(`No entry "${label}" to choose among: ${this.labels().join(", ")}`);
    (entry.click as () => void)();
  }
}

function withSubmenus(template: MenuItemConstructorOptions[]): MenuItemConstructorOptions[] {
  return template.flatMap((entry) => [entry, ...(Array.isArray(entry.submenu) ? withSubmenus(entry.submenu) : [])]);
}
