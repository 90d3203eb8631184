import { changeOutsideFences, escapeMarkdownForPreview } from "../../core/messageText/plusMarkersRules.ts";
import type { Mention } from "../../records/message.ts";
import { stripCitationMarkers } from "../../core/messageText/citations.ts";
import { applyMentionLinks } from "./mentionLinks.ts";

const emojiHeadline = /([^\n])\n((?:🔗|📰|🔹|🔸|🔷|🔶)\s+\*\*[^\n]*)/gu;
const glyphBullet = /^([ \t]*)[•▪◦‣⁃·🔹🔸🔷🔶][ \t]+/gmu;
const loneListNumber = /^([ \t]*\d+\.)[ \t]*\n(?:[ \t]*\n)+(?:[ \t]*((?:\*\*|__).*(?:\*\*|__):?)[ \t]*(.*))?/gm;

/**
 * The stored body as it goes to the parser, which closes an open fence by itself. The order of the steps matters:
 * mentions are placed last.
 */
export function prepareMarkdown(body: string, mentions: readonly Mention[]) {
  const { text, hasCompleteFences } = normalizeMessageMarkdown(stripCitationMarkers(body));
  return { text: applyMentionLinks(text, mentions), hasCompleteFences };
}

/** Repairs the lists that assistants and other programs write. Code is left as it is. */
export function normalizeMessageMarkdown(text: string) {
  return changeOutsideFences(escapeMarkdownForPreview(text), repairLists);
}

function repairLists(text: string): string {
  return text
    .replace(emojiHeadline, "$1\n\n$2")
    .replace(glyphBullet, "$1- ")
    .replace(loneListNumber, (_, number: string, bold?: string, rest?: string) => {
      if (!bold) return `${number}\n`;
      return rest ? `${number} ${bold}\n${rest}` : `${number} ${bold}`;
    });
}
