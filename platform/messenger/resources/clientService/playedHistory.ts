import { PEOPLE, type PersonKey } from "../../sample/facts.ts";
import { QUEUES } from "./sampleQueues.ts";

/** All that the figures of the contact centre need to know of a request. */
export interface CountedRequest {
  queueId: string;
  createdAt: number;
  answeredAt?: number;
  resolvedAt?: number;
  /** Who has answered it, or is going to. */
  operatorId?: string;
}

interface Pace {
  /** On a working day. */
  requests: number;
  answerMinutes: number;
  resolveMinutes: number;
  operators: PersonKey[];
}

const MINUTE = 60_000;
/** Enough for the whole month before this one. */
const DAYS = 62;

const PACES: Record<keyof typeof QUEUES, Pace> = {
  support: {
    requests: 18,
    answerMinutes: 3,
    resolveMinutes: 70,
    operators: ["anna", "denis", "anna", "timur", "pavel"],
  },
  acquiring: { requests: 7, answerMinutes: 11, resolveMinutes: 190, operators: ["pavel", "denis", "ilya"] },
  mortgage: { requests: 3, answerMinutes: 18, resolveMinutes: 420, operators: ["marina", "olga"] },
  premium: { requests: 2, answerMinutes: 2, resolveMinutes: 40, operators: ["aliya", "sergey"] },
};

/** Requests that were resolved before the sample's first day. They are counted; their chats no longer exist. */
export function playedHistory(now: number): CountedRequest[] {
  const today = new Date(now).setHours(0, 0, 0, 0);
  const days = Array.from({ length: DAYS }, (_, index) => {
    const day = new Date(today);
    day.setDate(day.getDate() - DAYS + index);
    return day;
  });
  return days.flatMap((day, index) => {
    const isWeekend = day.getDay() % 6 === 0;
    return (Object.keys(PACES) as (keyof typeof QUEUES)[]).flatMap((key, place) => {
      const { requests, answerMinutes, resolveMinutes, operators } = PACES[key];
      const swing = 1 + 0.3 * Math.sin(index * 1.7 + place);
      const count = Math.round(requests * swing * (isWeekend ? 0.3 : 1));
      return Array.from({ length: count }, (_, number) => {
        const createdAt = day.getTime() + (9 * 60 + (600 * (number + 0.5)) / count) * MINUTE;
        const luck = 0.5 + ((number * 7 + index * 3) % 11) / 10;
        return {
          queueId: QUEUES[key].id,
          createdAt,
          answeredAt: createdAt + answerMinutes * luck * MINUTE,
          resolvedAt: Math.min(createdAt + resolveMinutes * luck * luck * MINUTE, today - 1),
          operatorId: PEOPLE[operators[(number + index) % operators.length] ?? "anna"].id,
        };
      });
    });
  });
}
