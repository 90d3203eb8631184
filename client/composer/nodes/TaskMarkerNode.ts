import { $applyNodeReplacement, type SerializedTextNode, TextNode } from "lexical";

/** The "[x] " or "[ ] " that begins a task item. It is editable text: once changed, it is no checkbox any more. */
export class TaskMarkerNode extends TextNode {
  static override getType(): string {
    return "velmo-task-marker";
  }

  static override clone(node: TaskMarkerNode): TaskMarkerNode {
    return new TaskMarkerNode(node.__text, node.__key);
  }

  static override importJSON(serialized: SerializedTextNode): TaskMarkerNode {
    return $applyNodeReplacement(new TaskMarkerNode(serialized.text)).updateFromJSON(serialized);
  }

  /** What is typed behind it are the words of the task. */
  override canInsertTextAfter(): boolean {
    return false;
  }

  getChecked(): boolean | null {
    const text = this.getTextContent();
    if (this.hasFormat("code") || !/^\[[ xX]\] $/.test(text)) return null;
    return text !== "[ ] ";
  }
}

export function createTaskMarkerNode(checked: boolean): TaskMarkerNode {
  return $applyNodeReplacement(new TaskMarkerNode(checked ? "[x] " : "[ ] "));
}
