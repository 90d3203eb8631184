import { afterEach, expect, test, vi } from "vitest";
import { ApiRequestError } from "../../core/requests/ApiRequestError.ts";
import type { Poll } from "../../records/poll.ts";
import { PollBallot, type PollOperations } from "./PollBallot.ts";

const POLL: Poll = {
  id: "poll",
  question: "Когда?",
  options: ["a", "b", "c", "d"].map((id) => ({ id, text: id })),
  can_vote: true,
  ballot_revision: 1,
  revision: 5,
};

afterEach(() => void vi.useRealTimers());

async function shown(fields: Partial<Poll> = {}) {
  const poll = { ...POLL, ...fields };
  const server = {
    read: vi.fn<PollOperations["read"]>().mockResolvedValue(poll),
    vote: vi.fn<PollOperations["vote"]>(async ({ option_ids }) => ({
      ...poll,
      selected_option_ids: [...option_ids],
      ballot_revision: 2,
      revision: 6,
    })),
    close: vi.fn<PollOperations["close"]>(),
    onChanged: vi.fn(),
  };
  const ballot = new PollBallot(poll, server);
  await ballot.toggleOption("a");
  expect(server.vote, "before the first read").not.toHaveBeenCalled();
  await ballot.read();
  return { poll, server, ballot, state: ballot.store.getState };
}

test.each<[string, Partial<Poll>, string[][]]>([
  ["votes at once", {}, [["a"]]],
  ["takes the only vote back", { selected_option_ids: ["a"] }, [[]]],
  ["only picks, where several answers are allowed", { multiple_answers: true }, []],
  ["does nothing to an answered quiz", { quiz: true, selected_option_ids: ["b"] }, []],
])("a press, even a double one, %s", async (_case, fields, sent) => {
  const { server, ballot } = await shown(fields);
  await Promise.all([ballot.toggleOption("a"), ballot.toggleOption("a")]);
  expect(server.vote.mock.calls.map(([vote]) => vote.option_ids)).toEqual(sent);
});

test("unsent picks outlive other people's votes and a vote taken back, but not the poll's end", async () => {
  const { poll, server, ballot, state } = await shown({ multiple_answers: true, selected_option_ids: ["a", "b"] });
  await ballot.toggleOption("c");
  await ballot.read();
  await ballot.toggleOption("a");
  expect(server.vote.mock.lastCall?.[0]).toMatchObject({ option_ids: ["b"], expected_ballot_revision: 1 });
  expect(state().selection).toEqual(["b", "c"]);

  await ballot.read();
  expect(state().poll?.revision, "an older answer").toBe(6);
  server.read.mockResolvedValue({ ...poll, selected_option_ids: ["b"], ballot_revision: 2, revision: 7, closed: true });
  await ballot.read();
  expect(state().selection).toEqual(["b"]);
});

test.each([
  ["stays after a refusal", ["b"], "Голос уже изменён."],
  ["goes when only the answer was lost", ["a"], ""],
])("the error of a vote %s", async (_case, selected_option_ids, error) => {
  const { poll, server, ballot, state } = await shown();
  server.vote.mockRejectedValue(new Error("Голос уже изменён."));
  server.read.mockResolvedValue({ ...poll, selected_option_ids, ballot_revision: 2, revision: 6 });
  await ballot.toggleOption("a");
  await expect.poll(state).toMatchObject({ ready: true, selection: selected_option_ids, error });
  expect(server.vote).toHaveBeenCalledOnce();
});

test("a failed read waits as long as the server asks; a forbidden poll is forgotten, late vote and all", async () => {
  vi.useFakeTimers();
  const { poll, server, ballot, state } = await shown();
  const answer = Promise.withResolvers<Poll>();
  server.vote.mockReturnValue(answer.promise);
  const voting = ballot.toggleOption("a");
  server.read.mockClear().mockRejectedValue(new ApiRequestError(403, "", ""));
  server.read.mockRejectedValueOnce(new ApiRequestError(503, "", "", { retryAfterSeconds: 120 }));
  await ballot.read();
  await vi.advanceTimersByTimeAsync(119_000);
  expect(state()).toMatchObject({ poll, ready: false });

  await vi.advanceTimersByTimeAsync(600_000);
  answer.resolve({ ...poll, revision: 6 });
  await voting;
  expect(state().poll).toBeUndefined();
  expect(server.read).toHaveBeenCalledTimes(2);
});
