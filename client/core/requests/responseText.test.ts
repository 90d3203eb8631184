import { expect, test } from "vitest";
import { responseText } from "./responseText.ts";

test("letters that are cut between two pieces, or between two chunks of the stream, stay whole", async () => {
  const text = `a${"я👍".repeat(20_000)}`;
  const bytes = new TextEncoder().encode(text);
  const body = new ReadableStream({
    start(stream) {
      for (const chunk of [bytes.subarray(0, 2), bytes.subarray(2)]) stream.enqueue(chunk);
      stream.close();
    },
  });
  expect(await responseText(new Response(body))).toBe(text);
});
