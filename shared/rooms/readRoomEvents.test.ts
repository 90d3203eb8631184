import { expect, test } from "vitest";
import { readRoomEvents } from "./readRoomEvents.ts";

async function read(...chunks: (string | Uint8Array)[]): Promise<unknown[]> {
  const encoder = new TextEncoder();
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      for (const chunk of chunks) controller.enqueue(typeof chunk === "string" ? encoder.encode(chunk) : chunk);
      controller.close();
    },
  });
  return Array.fromAsync(readRoomEvents(body));
}

test("events are read whole, however they were cut, and none is waited for too long", async () => {
  const bytes = new TextEncoder().encode('event: state\ndata: {"name":"Байкал"}\n\n: idle\n\ndata: 2\n\ndata: {"lost"');
  expect(await read(bytes.slice(0, 31), bytes.slice(31))).toEqual([{ name: "Байкал" }, 2]);
  await expect(read("data: no json\n\n")).rejects.toThrow(SyntaxError);
  await expect(read("data: 1\n\n", `data: 1\n\n${"x".repeat(131_072)}`)).rejects.toThrow("room_unavailable");
});
