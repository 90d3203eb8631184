export type ComposerFormat = "bold" | "italic" | "strikethrough" | "code" | "quote";

export type FormatState = boolean | "mixed";

/** In the order of the toolbar. */
export const composerFormats: readonly { id: ComposerFormat; name: string; shortcut: string }[] = [
  { id: "bold", name: "Полужирный", shortcut: "Ctrl+B" },
  { id: "italic", name: "Курсив", shortcut: "Ctrl+I" },
  { id: "strikethrough", name: "Зачёркнутый", shortcut: "Ctrl+Shift+X" },
  { id: "code", name: "Код", shortcut: "Ctrl+E" },
  { id: "quote", name: "Цитата", shortcut: "Ctrl+Shift+Q" },
];
