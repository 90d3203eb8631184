import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { RealtimeConnection, type RealtimeSocket } from "./RealtimeConnection.ts";
import { RecentIds } from "./RecentIds.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function connect(apply: (type: string) => void = () => {}) {
  const sockets: (RealtimeSocket & { after: string; closed: boolean })[] = [];
  const heard = { applied: [] as string[], state: "", gaps: 0, ended: false };
  const connection = new RealtimeConnection({
    events: new RecentIds(),
    openSocket(after) {
      const handlers = { onopen: null, onmessage: null, onerror: null, onclose: null };
      const socket = { ...handlers, after, closed: false, close: () => void (socket.closed = true) };
      sockets.push(socket);
      return socket;
    },
    onState: (state) => (heard.state = state),
    onEvent({ type }) {
      apply(type);
      heard.applied.push(type);
    },
    onGap: () => heard.gaps++,
    onSessionEnded: () => (heard.ended = true),
  });
  const fire = (name: "onopen" | "onmessage" | "onclose", event = {}, socket = sockets.at(-1)) =>
    (socket?.[name] as ((event: object) => void) | null)?.(event);
  const send = (type: string, event_id?: string) => fire("onmessage", { data: JSON.stringify({ type, event_id }) });
  return { connection, sockets, heard, fire, send };
}

test("a reconnect asks for what followed the last event, drops what is replayed twice, and catches up", () => {
  const { sockets, heard, fire, send } = connect();
  fire("onopen");
  send("first", "1");
  send("nameless");
  expect(heard.gaps).toBe(0);

  fire("onclose", { code: 1006 });
  expect(heard.state).toBe("fallback");
  vi.advanceTimersByTime(1200);
  fire("onopen");
  send("first", "1");
  send("nameless");
  send("second", "2");

  expect(sockets.map(({ after }) => after)).toEqual(["", "1"]);
  expect(heard).toMatchObject({ applied: ["first", "nameless", "nameless", "second"], state: "connected", gaps: 1 });
});

test("waits grow while the server is away, a silent socket counts as failed, and an open starts them afresh", () => {
  const { sockets, heard, fire } = connect();
  const nextWait = () => {
    const start = Date.now();
    vi.advanceTimersToNextTimer();
    return (Date.now() - start) / 1000;
  };
  expect(nextWait()).toBe(15);
  expect(sockets[0]?.closed).toBe(true);
  for (const seconds of [1, 2, 4, 8, 15, 15]) {
    expect(Math.abs(nextWait() / seconds - 1)).toBeLessThanOrEqual(0.201);
    fire("onclose", { code: 1006 });
  }
  nextWait();
  fire("onopen");
  expect(heard.gaps).toBe(1);
  fire("onclose", { code: 1006 });
  expect(nextWait()).toBeLessThanOrEqual(1.2);
});

test("a frame that cannot be applied is made up for by a catch-up and is not remembered", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { heard, fire, send } = connect((type) => {
    if (type === "bad") throw new Error("broken payload");
  });
  fire("onopen");
  fire("onmessage", { data: "<html>" });
  fire("onmessage", { data: "null" });
  send("bad", "1");
  send("mended", "1");
  expect(heard).toMatchObject({ applied: ["mended"], gaps: 3 });
});

test("the server's end of the session is final, and a replaced socket is no longer heard", () => {
  const { connection, sockets, heard, fire } = connect();
  fire("onopen");
  connection.reconnectNow();
  fire("onclose", { code: 4001 }, sockets[0]);
  expect(heard.ended).toBe(false);

  vi.advanceTimersByTime(250);
  fire("onclose", { code: 4001 });
  vi.advanceTimersByTime(60_000);
  expect(heard.ended).toBe(true);
  expect(sockets).toHaveLength(2);
});
