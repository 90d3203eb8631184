const MAX_UNREAD_CHARACTERS = 131_072;
const DATA = "data: ";

/** The data of each event in turn. A server that sends no end of an event is not listened to for long. */
export async function* readRoomEvents(body: ReadableStream<Uint8Array>): AsyncGenerator<unknown> {
  // Not every tablet's browser can iterate a stream.
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let unread = "";
  try {
    for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
      unread += decoder.decode(chunk.value, { stream: true });
      if (unread.length > MAX_UNREAD_CHARACTERS) throw new Error("room_unavailable");
      const events = unread.split("\n\n");
      unread = events.pop() ?? "";
      for (const event of events) {
        const line = event.split("\n").find((each) => each.startsWith(DATA));
        if (line) yield JSON.parse(line.slice(DATA.length));
      }
    }
  } finally {
    await reader.cancel().catch(() => undefined);
  }
}
