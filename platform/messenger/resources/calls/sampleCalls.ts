import { userById } from "../../accounts/users.ts";
import type { Organisation } from "../../organisation.ts";
import { PEOPLE, type PersonKey, sampleId } from "../../sample/facts.ts";
import { timeOf, type When } from "../../sample/script.ts";
import type { StoredCall } from "./storedCall.ts";

interface PastCall {
  from: PersonKey;
  to: PersonKey;
  when: When;
  kind: StoredCall["kind"];
  /** Zero when it was not answered. */
  seconds: number;
  declined?: boolean;
}

const PAST_CALLS: PastCall[] = [
  { from: "pavel", to: "denis", when: [3, "14:10"], kind: "audio", seconds: 0, declined: true },
  { from: "aliya", to: "pavel", when: [3, "17:32"], kind: "video", seconds: 1578 },
  { from: "olga", to: "pavel", when: [2, "12:20"], kind: "audio", seconds: 185 },
  { from: "timur", to: "pavel", when: [1, "09:48"], kind: "audio", seconds: 0 },
];

/** Calls of the last days between people who have a chat. */
export function sampleCalls(organisation: Organisation): Map<string, StoredCall> {
  const calls = PAST_CALLS.flatMap(({ from, to, when, kind, seconds, declined }): StoredCall[] => {
    const [caller, callee] = [userById(organisation, PEOPLE[from].id), userById(organisation, PEOPLE[to].id)];
    const conversationId = caller.directChatIds.get(callee.id);
    if (!conversationId) return [];
    const createdAt = timeOf(when, Date.now());
    const answeredAt = seconds > 0 ? createdAt + 6000 : undefined;
    const endedAt = (answeredAt ?? createdAt + 20_000) + seconds * 1000;
    const unanswered = declined ? "declined" : "missed";
    const part = { generation: 1, invitedAt: createdAt, joinedAt: answeredAt, leftAt: endedAt };
    return [
      {
        id: sampleId(`call ${from} ${to}`),
        conversationId,
        kind,
        status: answeredAt ? "ended" : unanswered,
        createdBy: { user: caller, deviceId: "sample" },
        createdAt,
        answeredAt,
        endedAt,
        participants: new Map([
          [caller.id, { ...part, user: caller, state: "left" }],
          [callee.id, { ...part, user: callee, state: answeredAt ? "left" : unanswered }],
        ]),
        endpoints: new Map(),
      },
    ];
  });
  return new Map(calls.map((call) => [call.id, call]));
}
