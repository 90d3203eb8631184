import { expect, test } from "vitest";
import type { UserFacts } from "../../../conversations/display/userFacts.ts";
import type { ConversationSummary } from "../../../records/conversation.ts";
import { callInviteCandidates } from "./callInviteCandidates.ts";

test("people of the chats, the contacts and the search by number can be added, each once and under the user's own name", () => {
  const me = { userId: "me", contacts: { olga: { display_name: "Оля" } } } as unknown as UserFacts;
  const chats = [
    { type: "dm", peer_user_id: "anna", peer_display_name: "Анна" },
    { type: "dm", peer_user_id: "vera", peer_display_name: "Вера", peer_is_virtual: true },
  ] as ConversationSummary[];
  const found = ["me", "anna", "olga", "vera", "timur"].map((id) => ({ user_id: id, display_name: `${id} из поиска` }));
  const labels = callInviteCandidates(chats, me, found).map(({ display_label }) => display_label);
  expect(labels).toEqual(["Анна", "Оля", "timur из поиска"]);
});
