/*
 * Covers read positions down to the nanosecond, the merging of read states into a fresh list, and
 * the order in which acknowledgements take effect. The sequencer tests hold each send open as a
 * promise, so answers can be given in another order than the requests were made.
 */
import { describe, expect, test } from "vitest";
import type { ConversationSummary } from "../../records/conversation.ts";
import { ReadAckSequencer } from "./ReadAckSequencer.ts";
import { mergeReadStates, readPositionNs } from "./readPosition.ts";

const at = (fraction: string) => `2025-03-01T10:00:00${fraction}Z`;

// Beyond the milliseconds the digits are padded to nine: ".1234567" leaves 456,700 ns and
// ".123456" leaves 456,000, which differ by 700.
test.each([
  ["2025-03-01T13:00:00.1234567+03:00", at(".1234567"), 0n],
  [at(".1234567"), at(".123456"), 700n],
  [at(".999999999"), at(""), 999_999_999n],
])("%s lies after %s by %s ns", (later, earlier, distance) => {
  expect(readPositionNs(later) - readPositionNs(earlier)).toBe(distance);
});

test("a list keeps what was read further since it was computed, and nothing else", () => {
  const chat = (id: string, fields: Partial<ConversationSummary>): ConversationSummary => ({
    id,
    type: "dm",
    ...fields,
  });
  const fresh = ["further", "equal", "never"].map((id) =>
    chat(id, { read_at: at(".5"), unread_count: 2, manually_unread: true }),
  );
  // One nanosecond further is enough to win, and the held copy then replaces all the read fields,
  // including the manual mark it lacks. ".50" and ".5" are the same position despite the different
  // text, and a chat without a position never wins.
  const held = [
    chat("further", { read_at: at(".500000001"), unread_count: 0 }),
    chat("equal", { read_at: at(".50") }),
    chat("never", {}),
  ];
  expect(mergeReadStates(fresh, held)).toEqual([held[0], fresh[1], fresh[2]]);
});

describe("read acknowledgements", () => {
  function acknowledging() {
    const sequencer = new ReadAckSequencer();
    function acknowledge(messageId?: string, owner = "anna") {
      const { promise, resolve, reject } = Promise.withResolvers<{ read_at: string }>();
      let sent = false;
      // `run` calls `send` before its first wait, so `sent` is already final when the object below
      // copies it. For a repeated acknowledgement `send` is not called at all.
      const applied = sequencer.run(owner, "chat", messageId, false, () => ((sent = true), promise));
      return {
        sent,
        answer: (time: string) => (resolve({ read_at: time }), applied),
        fail: () => (reject("lost"), applied),
      };
    }
    return { sequencer, acknowledge };
  }

  test("are sent once, unless they failed or the chat was marked unread", async () => {
    const { sequencer, acknowledge } = acknowledging();
    const first = acknowledge("m");
    expect(acknowledge("m").sent).toBe(false);
    await expect(first.fail()).rejects.toBe("lost");
    // An unreadable time counts as a failure too: the key is forgotten and the next attempt is
    // sent.
    await expect(acknowledge("m").answer("no time")).rejects.toThrow("Invalid read acknowledgement position");
    await acknowledge("m").answer(at(""));
    expect(acknowledge("m").sent).toBe(false);
    sequencer.invalidate("chat");
    // Without a message id the running number goes into the key, so two such calls in a row are
    // both sent.
    expect([acknowledge("m").sent, acknowledge().sent, acknowledge().sent]).toEqual([true, true, true]);
  });

  test("apply only answers that move on, and of equal ones the later", async () => {
    const { acknowledge } = acknowledging();
    // They are numbered 1 to 4 and share one fence. "c" sets it to .2 with number 3, "a" lies
    // before that, "b" is equal but numbered lower, and "d" is equal and numbered higher.
    const [a, b, c, d] = [acknowledge("a"), acknowledge("b"), acknowledge("c"), acknowledge("d")];
    const applied = [
      await c.answer(at(".2")),
      await a.answer(at(".1")),
      await b.answer(at(".2")),
      await d.answer(at(".2")),
    ];
    expect(applied.map(Boolean)).toEqual([true, false, false, true]);
  });

  test("of the previous account are void", async () => {
    const { acknowledge } = acknowledging();
    const late = acknowledge("m");
    // Another owner empties the entries, so the late answer no longer finds its own and resolves
    // to nothing.
    expect(acknowledge("m", "boris").sent).toBe(true);
    expect(await late.answer(at(""))).toBeUndefined();
  });
});
