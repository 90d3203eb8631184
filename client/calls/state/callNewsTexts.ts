import { type Call, type CallParticipantState, type CallStatus, isEndedCallStatus } from "../../records/call.ts";
import { hasGoneOnWithout } from "./callEngagementRules.ts";
import { callMemberName } from "./callTexts.ts";

type Outcome = CallParticipantState | CallStatus | undefined;

const REFUSALS: Partial<Record<NonNullable<Outcome>, string>> = {
  declined: "не может говорить",
  missed: "не отвечает",
};

/** Of those that were being called, whoever will not come. */
export function refusalText(before: Call, now: Call): string {
  // Then it is the call that has ended, and their ringing with it.
  if (now.status === "cancelled") return "";
  const refusals = before.participants.flatMap((person) => {
    const outcome = person.state === "ringing" && outcomeFor(person.user_id, now);
    const refusal = outcome && REFUSALS[outcome];
    return refusal ? `${callMemberName(person)} ${refusal}` : [];
  });
  return refusals.join(". ");
}

/** Why this device is no longer in the call. */
export function callEndText(before: Call, now: Call, userId: string): string {
  if (now.status === "cancelled") return "Звонок не состоялся";
  if (isEndedCallStatus(now)) return "Звонок завершён";
  return hasGoneOnWithout(before, now, userId) ? "Вы больше не в звонке" : "";
}

/** The list of calls tells of an end, and not what has become of each person. */
function outcomeFor(userId: string, call: Call): Outcome {
  const state = call.participants.find(({ user_id }) => user_id === userId)?.state;
  return state === "ringing" && isEndedCallStatus(call) ? call.status : state;
}
