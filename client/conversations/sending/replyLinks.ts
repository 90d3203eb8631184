import { normalizeCitationText, REPLY_LINK_SCHEME } from "../../core/messageText/citations.ts";

/** A text that was quoted into the composer, and the message it came from. */
export interface QuoteReference {
  text: string;
  messageId: string;
}

const QUOTE_PREFIX = /^[ \t]*>[ \t]?/;
const FENCE = /^[ \t]*```/;

/** Ties each quote block to its source: first those whose text is unchanged, then the others in order. */
export function insertReplyLinks(text: string, sources: readonly QuoteReference[]): string {
  if (sources.length === 0) return text;
  const lines = text.split(/\r\n?|\n/);
  const unused = [...sources];

  function link(firstLine: number, sourceIndex: number): boolean {
    const [source] = sourceIndex < 0 ? [] : unused.splice(sourceIndex, 1);
    if (!source) return false;
    lines[firstLine] = (lines[firstLine] ?? "").replace(
      QUOTE_PREFIX,
      (prefix) => `${prefix}${replyLinkMarkup(source.messageId)} `,
    );
    return true;
  }

  const changed = quoteBlocks(lines).filter(
    (block) =>
      !link(
        block.firstLine,
        unused.findIndex((source) => comparable(source.text) === comparable(block.text)),
      ),
  );
  for (const block of changed) link(block.firstLine, 0);
  return lines.join("\n");
}

function quoteBlocks(lines: string[]): { firstLine: number; text: string }[] {
  const blocks: { firstLine: number; text: string }[] = [];
  let open: { text: string } | null = null;
  let inFence = false;
  for (const [firstLine, line] of lines.entries()) {
    if (FENCE.test(line)) inFence = !inFence;
    if (inFence || !QUOTE_PREFIX.test(line)) open = null;
    else if (open) open.text += `\n${line.replace(QUOTE_PREFIX, "")}`;
    else {
      const block = { firstLine, text: line.replace(QUOTE_PREFIX, "") };
      blocks.push(block);
      open = block;
    }
  }
  return blocks;
}

/** The composer escapes signs and ends a line with two blanks; the quoted text has neither. */
function comparable(text: string): string {
  return normalizeCitationText(text.replaceAll("\\", "").replace(/[ \t]+$/gm, ""));
}

/** The link at the start of a quote that leads to the quoted message. */
function replyLinkMarkup(messageId: string): string {
  return `[↩](${REPLY_LINK_SCHEME}${encodeURIComponent(messageId)})`;
}
