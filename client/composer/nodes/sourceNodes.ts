import { $createCodeNode, $isCodeNode, type CodeNode } from "@lexical/code-core";
import { $applyNodeReplacement, type LexicalNode, type SerializedTextNode, TextNode } from "lexical";

// Markdown that the editor cannot show stays in it as its source, and goes back out unescaped.

/** No fence can name it, because of the blank. */
const SOURCE_LANGUAGE = "markdown source";

/** A table, a rule and the like. It is a kind of code, so that typing and pasting in it leave every sign alone. */
export function createSourceBlock(): CodeNode {
  return $createCodeNode(SOURCE_LANGUAGE);
}

export function isSourceBlock(node: LexicalNode): boolean {
  return $isCodeNode(node) && node.getLanguage() === SOURCE_LANGUAGE;
}

/** A picture or a footnote's mark within a line. What is typed beside it is ordinary text. */
export class SourceTextNode extends TextNode {
  static override getType(): string {
    return "velmo-source-text";
  }

  static override clone(node: SourceTextNode): SourceTextNode {
    return new SourceTextNode(node.__text, node.__key);
  }

  static override importJSON(serialized: SerializedTextNode): SourceTextNode {
    return createSourceText(serialized.text).updateFromJSON(serialized);
  }

  override canInsertTextBefore(): boolean {
    return false;
  }

  override canInsertTextAfter(): boolean {
    return false;
  }
}

export function createSourceText(text: string): SourceTextNode {
  return $applyNodeReplacement(new SourceTextNode(text));
}
