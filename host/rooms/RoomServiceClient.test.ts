import type { ServerResponse } from "node:http";
import { expect, test } from "vitest";
import { serve } from "../testing/testHost.ts";
import { RoomServiceClient } from "./RoomServiceClient.ts";

/** With a server that gives the next answer to every request. */
async function client(answer: (response: ServerResponse) => void) {
  const seen: (string | undefined)[] = [];
  const { origin } = await serve((request, response) => {
    seen.push(request.headers.authorization);
    answer(response);
  });
  const room = { credential: "secret", seen };
  return Object.assign(room, { service: new RoomServiceClient(origin, fetch, () => room.credential) });
}

test.each([
  [403, '{"code":"forbidden"}', "forbidden"],
  [503, '{"code":"database_down"}', "room_unavailable"],
  [502, "<html>", "room_unavailable"],
])("a refusal with status %i and the body %s is %s", async (status, body, code) => {
  const { service } = await client((response) => response.writeHead(status).end(body));
  await expect(service.request("heartbeat", {})).rejects.toThrow(code);
});

test("the credential does not follow a redirect", async () => {
  const { service, seen } = await client((response) => response.writeHead(307, { Location: "/elsewhere" }).end());
  await expect(service.request("heartbeat", {})).rejects.toThrow();
  expect(seen).toEqual(["Bearer secret"]);
});

test("a stream ends with the credential that opened it", async () => {
  const events: unknown[] = [];
  const room = await client((response) => response.write("data: 1\n\ndata: 2\n\n"));
  await room.service.follow(new AbortController().signal, (data) => {
    events.push(data);
    room.credential = "other";
  });
  expect(events).toEqual([1]);
});
