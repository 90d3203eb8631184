import { $createRangeSelection, $createTextNode, $setSelection, type RangeSelection } from "lexical";
import type { MentionedUser } from "../../core/messageText/composerSnapshot.ts";
import { caretBlock, rangeSelection, selectionInCode, setPointAtTextOffset, textBeforePoint } from "../nodes/blocks.ts";
import { createMentionNode, isMentionNode } from "../nodes/MentionNode.ts";

/** The word after an "@" that ends at the caret, and the range from that "@" on. */
export function findMentionQuery(): { query: string; range: RangeSelection } | null {
  const caret = rangeSelection();
  if (!caret?.isCollapsed() || selectionInCode() || isMentionNode(caret.anchor.getNode())) return null;
  const before = textBeforePoint(caret.anchor);
  const query = /(?:^|\s)@([^\s@]*)$/.exec(before)?.[1];
  if (query === undefined) return null;

  const range = $createRangeSelection();
  setPointAtTextOffset(range.anchor, caretBlock(caret), before.length - query.length - 1);
  // A comma typed right after a finished mention asks for nobody.
  if (range.anchor.type !== "text" || isMentionNode(range.anchor.getNode())) return null;
  range.focus.set(caret.anchor.key, caret.anchor.offset, caret.anchor.type);
  return { query, range };
}

/** Replaces the query at the caret. Runs inside an update. */
export function insertMention({ user_id, label }: MentionedUser): void {
  const range = findMentionQuery()?.range;
  if (!range) return;
  $setSelection(range);
  range.insertNodes([createMentionNode(user_id, label), $createTextNode(" ")]);
}
