import { expect, test, vi } from "vitest";
import { TabletRemote } from "./TabletRemote.ts";

test("a tablet that got its page over plain HTTP, and so has no `randomUUID`, can steer its room", async () => {
  const getRandomValues = crypto.getRandomValues.bind(crypto);
  vi.stubGlobal("crypto", { getRandomValues });
  const request = vi.fn(async (_address: string, _init: RequestInit) => Response.json({}));
  vi.stubGlobal("fetch", request);
  await new TabletRemote().act("request", { invitation: "letter" });
  expect(JSON.parse(String(request.mock.lastCall?.[1].body))).toEqual({
    invitation: "letter",
    request_key: expect.stringMatching(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/),
  });
  vi.unstubAllGlobals();
});
