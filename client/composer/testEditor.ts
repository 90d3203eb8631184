import { createHeadlessEditor } from "@lexical/headless";
import { $createRangeSelection, $getRoot, $setSelection, type LexicalNode, type PointType } from "lexical";
import type { ComposerSnapshot } from "../core/messageText/composerSnapshot.ts";
import { exportComposerMarkdown } from "./markdown/exportComposerMarkdown.ts";
import { importComposerMarkdown } from "./markdown/importComposerMarkdown.ts";
import { composerNodes } from "./nodes/composerNodes.ts";

/** An editor without a page, holding the given Markdown or blocks. */
export function testEditor(content: string | ComposerSnapshot | (() => LexicalNode[])) {
  const editor = createHeadlessEditor({
    nodes: composerNodes,
    onError(error) {
      throw error;
    },
  });
  const update = (change: () => void) => editor.update(change, { discrete: true });
  update(() => {
    const source = typeof content === "string" ? { body: content, mentions: [] } : content;
    $getRoot().append(...(typeof source === "function" ? source() : importComposerMarkdown(source)));
  });
  return {
    update,
    read: <Result>(reading: () => Result) => editor.read(reading),
    snapshot: () => editor.read(exportComposerMarkdown),
  };
}

/** Selects from the start of one text to the end of another; with `from` empty, puts the caret after `to`. */
export function selectText(from: string, to = from): void {
  const selection = $createRangeSelection();
  placeAt(selection.anchor, from || to, from ? 0 : to.length);
  placeAt(selection.focus, to, to.length);
  $setSelection(selection);
}

function placeAt(point: PointType, text: string, shift: number): void {
  const node = $getRoot()
    .getAllTextNodes()
    .find((candidate) => candidate.getTextContent().includes(text));
  if (!node) throw new Error(`No "${text}" in the document`);
  point.set(node.getKey(), node.getTextContent().indexOf(text) + shift, "text");
}
