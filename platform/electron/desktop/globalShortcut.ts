/** Chromium cannot listen while another program has the focus, so only a test presses these. */
export const shortcuts = new Map<string, () => void>();

export const globalShortcut = {
  register(accelerator: string, handler: () => void): boolean {
    if (shortcuts.has(accelerator)) return false;
    shortcuts.set(accelerator, handler);
    return true;
  },
  unregister: (accelerator: string) => void shortcuts.delete(accelerator),
};
