import { expect, test } from "vitest";
import type { Conference } from "../../records/conference.ts";
import type { ConferenceWaitPhase } from "../../calls/state/conferenceView.ts";
import { entryNotice, readEntry, statusBadge } from "./entryRules.ts";

const SERIES: Partial<Conference> = { status: "planned", planning: { revision: 1, schedule_version: 1 } };
const OLDER_PLAN: Partial<Conference> = { status: "planned", planning: { revision: 1 } };
const MANAGED = { can_manage_settings: true };
const CHAT: Partial<Conference> = { chat_conversation_id: "chat", chat_conversation: { id: "chat", type: "group" } };
const CHANNEL: Partial<Conference> = { ...CHAT, chat_conversation: { id: "chat", type: "channel" } };

function enter(
  fields: Partial<Conference>,
  { isDue = true, waitPhase }: { isDue?: boolean; waitPhase?: ConferenceWaitPhase } = {},
) {
  const conference: Conference = { id: "c", status: "ongoing", ...fields };
  const entry = readEntry(conference, { busy: false, isDue, waitPhase });
  return { ...entry, notice: entryNotice(conference, entry), badge: statusBadge(conference, entry)?.label };
}

test("what the page offers follows from the plan, the rights and the wait", () => {
  const stages: [string, ReturnType<typeof enter>][] = [
    ["scheduled", enter({ ...SERIES, ...MANAGED }, { isDue: false })],
    ["ready", enter({ ...SERIES, ...MANAGED })],
    ["scheduled", enter(SERIES)],
    ["awaitingStart", enter(OLDER_PLAN)],
    ["ready", enter({ ...OLDER_PLAN, ...MANAGED })],
    ["pending", enter({ current_user_join_state: "pending_approval" })],
    ["over", enter({ status: "ending" })],
    ["over", enter({ ...OLDER_PLAN, status: "cancelled" }, { waitPhase: "waiting" })],
    ["ready", enter({ status: "finished", reusable: true, ...CHAT })],
    ["awaitingStart", enter({ status: "finished", reusable: true })],
    ["awaitingStart", enter({ status: "finished", reusable: true, ...CHANNEL })],
    ["ready", enter({ status: "finished", reusable: true, ...CHANNEL, ...MANAGED })],
  ];
  expect(stages.map(([, { stage }]) => stage)).toEqual(stages.map(([stage]) => stage));
  expect(enter({ status: "finished", reusable: true, ...CHAT, ...MANAGED })).toMatchObject({
    manages: true,
    badge: undefined,
  });
  expect(enter(OLDER_PLAN, { waitPhase: "failed" }).notice.text).toMatch(/^Ожидание остановлено/);
});

test("only guests are asked for the password, and what is left of a meeting is its chat", () => {
  const secret = { password_required: true };
  expect([enter(secret).needsPassword, enter({ ...secret, ...MANAGED }).needsPassword]).toEqual([true, false]);
  expect(enter({ status: "finished", ...CHAT }).notice.text).toMatch(/доступны в чате/);
  expect(enter({ status: "finished", ...CHAT, management_only: true }).notice.text).toMatch(/уже нельзя/);
});
