import type { StoredConference } from "../conferences/storedConference.ts";
import { meetingsOf } from "./seriesTimes.ts";
import type { StoredPlan } from "./storedPlan.ts";

const MINUTE = 60_000;
const HORIZON_MS = 366 * 24 * 60 * MINUTE;
/** Of a line, without its end. */
const MAX_LINE_BYTES = 75;

/**
 * Every meeting of the coming year as an event of its own, in universal time: calendars disagree about zones that they
 * do not know, and about clocks that skip a time.
 */
export function calendarFile(conference: StoredConference, plan: StoredPlan | undefined, link: string): string {
  const { id, title, description, plannedMinutes, plannedStartAt } = conference;
  const series = plan?.next ? meetingsOf(plan.next.series).map(({ startsAt }) => startsAt) : [plannedStartAt ?? NaN];
  const starts = [plan?.current?.startsAt ?? NaN, ...upTo(series, Date.now() + HORIZON_MS)].filter(Number.isFinite);
  const events = starts.flatMap((startsAt) => [
    "BEGIN:VEVENT",
    `UID:${id}-${startsAt}@velmo`,
    `SEQUENCE:${plan?.revision ?? 0}`,
    `DTSTAMP:${calendarTime(Date.now())}`,
    `DTSTART:${calendarTime(startsAt)}`,
    `DTEND:${calendarTime(startsAt + plannedMinutes * MINUTE)}`,
    `SUMMARY:${escaped(title)}`,
    `DESCRIPTION:${escaped([description, link].filter(Boolean).join("\n\n"))}`,
    `URL:${link}`,
    "END:VEVENT",
  ]);
  const lines = ["BEGIN:VCALENDAR", "VERSION:2.0", "PRODID:-//Velmo//Messenger//RU", ...events, "END:VCALENDAR"];
  return lines.map((line) => `${folded(line)}\r\n`).join("");
}

function upTo(starts: Iterable<number>, end: number): number[] {
  const within: number[] = [];
  for (const start of starts) {
    if (start > end) break;
    within.push(start);
  }
  return within;
}

/** "20260518T080000Z" */
function calendarTime(time: number): string {
  return `${new Date(time).toISOString().replace(/[-:]/g, "").slice(0, 15)}Z`;
}

function escaped(text: string): string {
  return text.replace(/[\\;,]/g, "\\$&").replace(/\r?\n|\r/g, "\\n");
}

/** A long line goes on after a blank, and never breaks inside a character. */
function folded(line: string): string {
  let length = 0;
  return [...line]
    .map((character) => {
      const bytes = Buffer.byteLength(character);
      length += bytes;
      if (length <= MAX_LINE_BYTES) return character;
      length = 1 + bytes;
      return `\r\n ${character}`;
    })
    .join("");
}
