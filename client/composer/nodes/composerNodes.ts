import { CodeNode } from "@lexical/code-core";
import { LinkNode } from "@lexical/link";
import { ListItemNode, ListNode } from "@lexical/list";
import { HeadingNode, QuoteNode } from "@lexical/rich-text";
import { MentionNode } from "./MentionNode.ts";
import { SourceTextNode } from "./sourceNodes.ts";
import { TaskMarkerNode } from "./TaskMarkerNode.ts";

/** Only what Markdown can carry. */
export const composerNodes = [
  HeadingNode,
  QuoteNode,
  CodeNode,
  ListNode,
  ListItemNode,
  LinkNode,
  MentionNode,
  TaskMarkerNode,
  SourceTextNode,
];
