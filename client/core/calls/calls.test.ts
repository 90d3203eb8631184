/*
 * Covers two rules about state that changes while work is under way. A conference join keeps its
 * claim as the session id moves on, and cancelling a session it has left has no effect.
 * Diagnostics senders and policy readers are bound to the account present when they are made, so
 * the second test switches the account between making them and using them.
 */
import { expect, test, vi } from "vitest";
import { configureAuthRuntime } from "../requests/authRuntime.ts";
import { stubServer } from "../testing/stubServer.ts";
import { ConferenceJoinIntents } from "./ConferenceJoinIntents.ts";
import { diagnosticsPolicyReader, diagnosticsSender, registerDiagnosticsEngine } from "./diagnosticsBinding.ts";

test("a join follows its conference into the new session, and news of another session does not touch it", () => {
  const inSession = (id?: string, started_at = id) => ({ id: "conference", active_session_id: id, started_at });
  const intents = new ConferenceJoinIntents();
  const joining = intents.begin(inSession("first"));
  expect(joining(inSession("second"))).toBe(true);
  // The intent has moved from "first" to "second", so a capture for "third" finds nothing.
  expect(["second", "third"].map((id) => intents.capture(inSession(id))())).toEqual([true, false]);

  intents.cancel(inSession("first"));
  intents.cancel(inSession(undefined, "first"));
  expect(joining()).toBe(true);
  const rejoining = intents.begin(inSession("second"));
  expect([joining(), rejoining()]).toEqual([false, true]);
  intents.cancel(inSession(undefined, "second"));
  expect(rejoining()).toBe(false);
});

test("diagnostics go only to the account that recorded them", async () => {
  const server = stubServer();
  const outbox = { enqueue: vi.fn(async () => {}), flush: vi.fn(async () => {}), clear: vi.fn() };
  const sendDirectly = vi.fn(async () => {});
  // Serves as both token and identity, so one assignment switches the whole account.
  let identity: string | null = null;
  registerDiagnosticsEngine({ createOutbox: () => outbox, createSender: () => sendDirectly });
  configureAuthRuntime({
    getAccessToken: () => identity,
    getAccountIdentity: () => identity,
    refreshAccessToken: vi.fn(),
  });

  await diagnosticsSender()({ by: "guest" });
  identity = "anna:laptop";
  const annasSender = diagnosticsSender();
  const annasPolicy = diagnosticsPolicyReader()();
  identity = "boris:laptop";
  await annasSender({ by: "anna" });
  await diagnosticsSender()({ by: "boris" });
  // The request left with Anna's token, but the token check is repeated after the reply, so
  // Boris's session gets undefined.
  (await server.next()).answer({ config: { reliability: { mode: "enforce" } } });

  expect(await annasPolicy).toBeUndefined();
  expect(sendDirectly.mock.calls).toEqual([[{ by: "guest" }]]);
  expect(outbox.enqueue.mock.calls).toEqual([[{ by: "boris" }, '["","boris:laptop"]']]);
  configureAuthRuntime(null);
  expect(outbox.clear).toHaveBeenCalledOnce();
});
