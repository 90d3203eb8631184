import {
  $applyNodeReplacement,
  type EditorConfig,
  type LexicalNode,
  type NodeKey,
  type SerializedTextNode,
  TextNode,
} from "lexical";
import type { MentionedUser } from "../../core/messageText/composerSnapshot.ts";

type SerializedMentionNode = SerializedTextNode & { userId: string; label: string };

/** "@" and a name that is selected, moved and deleted as a whole. */
export class MentionNode extends TextNode {
  __userId: string;
  __label: string;

  static override getType(): string {
    return "velmo-mention";
  }

  static override clone(node: MentionNode): MentionNode {
    return new MentionNode(node.__userId, node.__label, node.__key);
  }

  static override importJSON(serialized: SerializedMentionNode): MentionNode {
    return createMentionNode(serialized.userId, serialized.label).updateFromJSON(serialized).setMode("token");
  }

  constructor(userId = "", label = "", key?: NodeKey) {
    super(`@${label}`, key);
    this.__userId = userId;
    this.__label = label;
  }

  override exportJSON(): SerializedMentionNode {
    const { user_id, label } = this.getMention();
    return { ...super.exportJSON(), userId: user_id, label };
  }

  override createDOM(config: EditorConfig): HTMLElement {
    const element = super.createDOM(config);
    element.classList.add("composerRichMention");
    element.spellcheck = false;
    return element;
  }

  override isTextEntity(): boolean {
    return true;
  }

  override canInsertTextBefore(): boolean {
    return false;
  }

  override canInsertTextAfter(): boolean {
    return false;
  }

  getMention(): MentionedUser {
    const latest = this.getLatest();
    return { user_id: latest.__userId, label: latest.__label };
  }
}

export function createMentionNode(userId: string, label: string): MentionNode {
  return $applyNodeReplacement(new MentionNode(userId, label).setMode("token"));
}

export function isMentionNode(node: LexicalNode | null | undefined): node is MentionNode {
  return node instanceof MentionNode;
}
