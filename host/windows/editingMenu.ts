import { type BrowserWindow, type ContextMenuParams, Menu, type MenuItemConstructorOptions } from "electron";

/** The shell has no menu of its own for text fields. */
export function registerEditingContextMenu(window: BrowserWindow): void {
  window.webContents.on("context-menu", (_event, field) => {
    const { isEditable, editFlags } = field;
    if (!isEditable || window.isDestroyed()) return;
    Menu.buildFromTemplate([
      { role: "undo", label: "Отменить", enabled: editFlags.canUndo },
      { role: "redo", label: "Повторить", enabled: editFlags.canRedo },
      { type: "separator" },
      { role: "cut", label: "Вырезать", enabled: editFlags.canCut },
      { role: "copy", label: "Копировать", enabled: editFlags.canCopy },
      { role: "paste", label: "Вставить", enabled: editFlags.canPaste },
      { label: "Вставить как обычный текст", enabled: editFlags.canPaste, ...plainPaste(window, field) },
      { type: "separator" },
      { role: "selectAll", label: "Выделить всё", enabled: editFlags.canSelectAll },
    ]).popup({ window });
  });
}

/** On Windows, switching the keyboard layout with Alt and Shift would bring up a bar that hides by itself. */
export function configureComposerMenu(window: BrowserWindow, platform: NodeJS.Platform): void {
  if (platform !== "win32") return;
  window.setAutoHideMenuBar(false);
  window.setMenuBarVisibility(false);
}

/** The composer would take the shell's own command for a paste of Markdown or of files. It knows its shortcut. */
function plainPaste({ webContents: page }: BrowserWindow, field: ContextMenuParams): MenuItemConstructorOptions {
  if (field.formControlType !== "none") return { role: "pasteAndMatchStyle" };
  return { click: () => page.sendInputEvent({ type: "keyDown", keyCode: "V", modifiers: ["control", "shift"] }) };
}
