import { codePointOffsetToUtf16, MOST_MENTIONS } from "../../core/messageText/locateMention.ts";
import type { Mention } from "../../records/message.ts";

export const MENTION_SCHEME = "mention:";

const mentionLinks = /\[(@(?:\\.|[^[\]\\]){0,500})\]\(mention:[^)\s]{0,200}\)/g;

/** Turns each mention into a link to its user. Of two that overlap, the first wins. */
export function applyMentionLinks(text: string, mentions: readonly Mention[]): string {
  const placed = mentions
    .slice(0, MOST_MENTIONS)
    .filter(({ start, end, user_id }) => typeof user_id === "string" && start >= 0 && start < end && end <= text.length)
    .map((mention) => ({ ...mention, ...anchorMention(text, mention) }))
    .sort((a, b) => a.start - b.start);

  let linked = "";
  let copied = 0;
  for (const { start, end, label, user_id } of placed) {
    if (start < copied) continue;
    // An exclamation mark before the link would make it a picture.
    const before = text.slice(copied, start).replace(/(?<!\\)!$/, "\\!");
    const shown = (text.slice(start, end) || `@${label}`).replace(/(?<!\\)[[\]]/g, "\\$&");
    linked += `${before}[${shown}](${MENTION_SCHEME}${user_id})`;
    copied = end;
  }
  return linked + text.slice(copied);
}

/** For code, in which a link is only its markup. */
export function removeMentionLinks(text: string): string {
  return text.replace(mentionLinks, "$1");
}

/** Offsets may count code points, and the text may have been changed since they were taken. */
function anchorMention(text: string, mention: Mention): { start: number; end: number } {
  const stored = { start: Math.trunc(mention.start), end: Math.trunc(mention.end) };
  if (text[stored.start] === "@") return stored;
  const converted = {
    start: codePointOffsetToUtf16(text, stored.start),
    end: codePointOffsetToUtf16(text, stored.end),
  };
  if (text[converted.start] === "@") return converted;
  const written = `@${mention.label}`;
  const start = nearestOccurrence(text, written, [stored.start, converted.start]);
  return start < 0 ? stored : { start, end: start + written.length };
}

function nearestOccurrence(text: string, part: string, places: readonly number[]): number {
  const distance = (at: number) => Math.min(...places.map((place) => Math.abs(place - at)));
  const around = places.flatMap((place) => [text.lastIndexOf(part, place), text.indexOf(part, place)]);
  return around.filter((at) => at >= 0).sort((a, b) => distance(a) - distance(b) || a - b)[0] ?? -1;
}
