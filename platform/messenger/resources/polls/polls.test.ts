/*
 * Tests polls through the server's routes, from asking and voting to closing, paging and
 * forwarding. Each test calls `asked` for a server with one poll by Pavel, on which Anna votes as
 * an ordinary member. Refusals come back as values with a code or an HTTP status, so they are
 * matched like any other answer.
 */
import { expect, test } from "vitest";
import type { Message } from "../../../../client/records/message.ts";
import type { Poll } from "../../../../client/records/poll.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { callerAs, testServer } from "../../testClient.ts";

const CHAT = `/v1/conversations/${CHATS.launch.id}`;
const DRAFT = { question: "Когда?", options: ["Сегодня", "Завтра"] };

/**
 * The settings are laid over the draft, so a test names just what it changes. `ask` is handed back
 * for tests that need a second poll.
 */
async function asked(settings: object) {
  const server = await testServer();
  const [pavel, anna] = [callerAs(server, PEOPLE.pavel), callerAs(server, PEOPLE.anna)];
  const ask = () => pavel<Message>(`POST ${CHAT}/messages`, { poll: { ...DRAFT, ...settings } });
  const message = await ask();
  const path = `${CHAT}/messages/${message.id}/poll`;
  const [first = "", second = ""] = message.poll?.options.map(({ id }) => id) ?? [];
  // The expected revision is that of the voter's own ballot: 0 before the first vote, and one more
  // after each accepted one.
  const vote = (who: typeof anna, option_ids: string[], expected_ballot_revision = 0) =>
    who<Poll>(`PUT ${path}/vote`, { option_ids, expected_ballot_revision });
  return { server, pavel, anna, ask, message, path, first, second, vote };
}

test("a quiz hides its answer until it is answered, once, and an anonymous one never names its voters", async () => {
  const { anna, path, first, second, vote } = await asked({
    quiz: true,
    anonymous: true,
    correct_option_index: 1,
    explanation: "Потому что",
  });
  // Searching the whole answer as text catches a leak in any field, not just in the poll's own.
  expect(JSON.stringify(await anna(`GET ${CHAT}/messages`))).not.toMatch(/correct_option|Потому что|voter_count/);
  expect(await vote(anna, [first])).toMatchObject({ correct_option_id: second, explanation: "Потому что" });
  // Revision 1 is the current one, so this conflict comes from answering a quiz twice and not from
  // a stale ballot.
  expect(await vote(anna, [second], 1)).toMatchObject({ http: 409 });
  expect(await anna(`GET ${path}/voters?option_id=${first}`)).toMatchObject({ http: 403 });
});

test("stale, impossible and late votes are refused, as is closing by a mere member", async () => {
  const { pavel, anna, path, first, second, vote } = await asked({});
  // The draft allows one choice, so two are invalid. The refusal leaves the ballot at revision 0,
  // which the next vote relies on.
  expect(await vote(anna, [first, second])).toMatchObject({ code: "invalid_ballot" });
  await vote(anna, [first]);
  expect(await vote(anna, [second])).toMatchObject({ code: "ballot_conflict" });
  // An empty list takes the vote back and hides the results again. It also raises the revision to
  // 2, so the last vote below fails because the poll is closed, not because it is stale.
  expect(await vote(anna, [], 1)).toMatchObject({ total_voters: 0, results_visible: false });
  expect(await anna(`POST ${path}/close`)).toMatchObject({ http: 403 });
  await pavel(`POST ${path}/close`);
  expect(await vote(anna, [first], 2)).toMatchObject({ code: "poll_closed" });
});

test("voters and polls come in pages", async () => {
  const { pavel, anna, ask, message, path, first, vote } = await asked({});
  // The votes run side by side, so their order is not fixed. That is why the names are sorted
  // before they are compared.
  await Promise.all([vote(anna, [first]), vote(pavel, [first]), ask()]);
  const head = await anna(`GET ${path}/voters?option_id=${first}&limit=1`);
  const rest = await anna(`GET ${path}/voters?option_id=${first}&limit=1&cursor=${head.next_cursor}`);
  expect(
    JSON.stringify([head.voters, rest.voters])
      .match(/Анна|Павел/g)
      ?.sort(),
  ).toEqual(["Анна", "Павел"]);
  expect(rest.next_cursor).toBe("");

  // With two polls and a limit of 1, the second page holds the first poll, so the newest comes
  // first. An empty cursor marks the end.
  const { next_cursor } = await anna(`GET ${CHAT}/polls?limit=1`);
  const older = await anna(`GET ${CHAT}/polls?limit=1&cursor=${next_cursor}`);
  expect(older).toMatchObject({ messages: [{ id: message.id }], next_cursor: "", total_count: 2 });
});

// The copy brings along Anna's one vote when the poll is anonymous. With named votes, forwarding
// to the other chat is refused altogether.
test.each([
  [true, { poll: { total_voters: 1 } }],
  [false, { http: 403 }],
])("a forwarded poll (anonymous: %s) shares its votes, unless that would name the voters", async (anonymous, copy) => {
  const { pavel, anna, message, first, vote } = await asked({ anonymous });
  await vote(anna, [first]);
  const origin = { forwarded_from_conversation_id: CHATS.launch.id, forwarded_from_message_id: message.id };
  expect(await pavel(`POST /v1/conversations/${CHATS.duty.id}/messages`, origin)).toMatchObject(copy);
});
