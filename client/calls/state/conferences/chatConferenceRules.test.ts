import { expect, test } from "vitest";
import type { ConversationSummary } from "../../../records/conversation.ts";
import type { SpaceRole } from "../../../records/space.ts";
import { mayStartInChannel } from "./chatConferenceRules.ts";

test.each<{ who: string; chat?: Partial<ConversationSummary>; role?: SpaceRole; owner?: string; may: boolean }>([
  { who: "a reader", role: "member", may: false },
  { who: "an admin of the channel", chat: { role: "admin" }, may: true },
  { who: "an admin of its space", role: "admin", may: true },
  { who: "the owner of its space, whose roster is not known", owner: "me", may: true },
])("whether $who begins a call in a channel: $may", ({ chat, role, owner, may }) => {
  const channel = { id: "c", type: "channel", space_id: "bank", role: "member", ...chat } as ConversationSummary;
  const spaces = [{ id: "bank", title: "Банк", owner_user_id: owner }];
  expect(mayStartInChannel(channel, { spaces, ownRoles: { bank: role, other: "admin" } }, "me")).toBe(may);
});
