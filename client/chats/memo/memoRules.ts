import { canPublishInConversation } from "../../conversations/display/conversationTexts.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { MemoEnrichTarget } from "../../records/memo.ts";

export interface MemoSection {
  readonly title: string;
  /** The number of its first line after the heading, from 0. */
  readonly startLine: number;
  readonly lines: readonly string[];
}

export interface MemoTask {
  /** In the whole document. */
  readonly line: number;
  readonly done: boolean;
  readonly text: string;
}

export interface MemoMenuSection {
  readonly label: string;
  readonly target: MemoEnrichTarget;
  readonly sectionTitle?: string;
}

export const MEMO_TITLES = { fact: "Факты", decision: "Принятые решения", plan: "План", useful: "Полезное" };

const TASK = /^\s*[-*]\s\[([ xX])\]\s(.*)$/;

/** A channel's memo is written by those who post there; its subscribers read it. */
export function canChangeMemo(chat: ConversationSummary | undefined): boolean {
  return chat?.type !== "channel" || canPublishInConversation(chat);
}

export function parseMemoSections(markdown: string): MemoSection[] {
  return splitAtHeadings(markdown.split(/\r?\n/), /^#\s(.*)$/);
}

export function parseMemoSubsections(section: MemoSection): MemoSection[] {
  return splitAtHeadings(section.lines, /^##\s(.*)$/);
}

export function contentOf(lines: readonly string[]): string {
  return lines.join("\n").trim();
}

/** The checklist of a section, and all else that it says. */
export function splitPlan({ lines, startLine }: MemoSection): { tasks: MemoTask[]; rest: string } {
  const tasks = lines.flatMap((text, place) => {
    const match = TASK.exec(text);
    return match ? { line: startLine + place, done: match[1] !== " ", text: match[2] ?? "" } : [];
  });
  return { tasks, rest: contentOf(lines.filter((line) => !TASK.test(line))) };
}

export function isStandardMemoSection(title: string): boolean {
  return Object.values(MEMO_TITLES).includes(title);
}

/** Where messages can be sent: three fixed places, then the sections that people have added. */
export function memoNavigationItems(markdown: string): MemoMenuSection[] {
  const fixed = (["fact", "decision", "plan"] as const).map((target) => ({ target, label: MEMO_TITLES[target] }));
  const titles = new Set(parseMemoSections(markdown).map(({ title }) => title));
  const added = [...titles].filter((title) => !isStandardMemoSection(title));
  return [...fixed, ...added.map((title) => ({ target: "useful" as const, label: title, sectionTitle: title }))];
}

export function isSameMemoText(a: string, b: string): boolean {
  return a.trimEnd() === b.trimEnd();
}

function splitAtHeadings(lines: readonly string[], heading: RegExp): MemoSection[] {
  const sections: { title: string; startLine: number; lines: string[] }[] = [];
  for (const [place, line] of lines.entries()) {
    const title = heading.exec(line)?.[1]?.trim();
    if (title === undefined) sections.at(-1)?.lines.push(line);
    else sections.push({ title, startLine: place + 1, lines: [] });
  }
  return sections.filter(({ title }) => title);
}
