import { expect, onTestFinished, test, vi } from "vitest";
import { type Answer, offline, refusal } from "../../testing/scriptedServer.ts";
import { passTime, settle } from "../../testing/sessionRig.ts";
import {
  BANK,
  CANCEL,
  createSsoRig,
  EXCHANGE,
  REFERENCE,
  START,
  started,
  STATUS,
  statusIs,
  TRANSACTION_ID,
} from "../../testing/ssoRig.ts";
import { createSsoFlow } from "./ssoFlow.ts";

async function flowOf(purpose: "login" | "reauthenticate" = "login", desktop = true) {
  const rig = createSsoRig({ desktop });
  const onComplete = vi.fn();
  const flow = createSsoFlow(await rig[purpose](), onComplete);
  onTestFinished(flow.reset);
  return {
    ...rig,
    flow,
    onComplete,
    shown: flow.store.getState,
    count: (route: string) => rig.server.sent(route).length,
    choose: () => (void flow.choose(BANK.id), settle()),
  };
}

async function setVisibility(visibilityState: string) {
  Object.assign(document, { visibilityState }).dispatchEvent(new Event("visibilitychange"));
  await settle();
}

test("two quick choices start one transaction, which is cancelled when it is abandoned", async () => {
  const { server, flow, choose, count, shown } = await flowOf();
  const release = server.hold(START);
  await Promise.all([choose(), choose()]);
  release();
  await settle();
  expect([count(START), shown().phase]).toEqual([1, "waiting"]);

  flow.close();
  await passTime(10_000);
  expect([count(CANCEL), count(STATUS), shown().phase]).toEqual([1, 1, "choose"]);
});

test("a hidden page neither asks nor exchanges, and its return does both at once", async () => {
  const { server, choose, count, onComplete } = await flowOf();
  server.answer(STATUS, statusIs("completed"));
  const release = server.hold(STATUS);
  await choose();
  await setVisibility("hidden");
  release();
  await settle();
  await passTime(60_000);
  expect([count(STATUS), count(EXCHANGE)]).toEqual([1, 0]);
  await setVisibility("visible");
  expect(onComplete).toHaveBeenCalledOnce();
});

test("only its own return link wakes the poll, and the reference in it is not used", async () => {
  const { server, choose, count, raiseLink } = await flowOf();
  await choose();
  server.answer(STATUS, statusIs("completed"));
  raiseLink("velmo://conversation/1");
  await settle();
  expect(count(STATUS)).toBe(1);
  raiseLink(`velmo://auth/sso#transaction_id=${TRANSACTION_ID}&completion_reference=${"f".repeat(43)}`);
  await settle();
  expect(server.sent(EXCHANGE)).toMatchObject([{ body: { completion_reference: REFERENCE } }]);
});

test.each<[string, Answer, number]>([
  ["a rate limit", () => new Response("", { status: 429, headers: { "Retry-After": "30" } }), 30_000],
  ["an outage", refusal(503), 5000],
])("%s is waited out, even when the user comes back sooner", async (_name, answer, wait) => {
  const { server, choose, count, shown } = await flowOf();
  server.answer(STATUS, answer);
  await choose();
  server.answer(STATUS, statusIs("pending"));
  await setVisibility("visible");
  await passTime(wait - 1);
  expect([count(STATUS), shown().error === ""]).toEqual([1, false]);
  await passTime(1);
  expect([count(STATUS), shown().error, shown().phase]).toEqual([2, "", "waiting"]);
});

test.each([120_000, -3_600_000])(
  "a server whose clock is %i ms ahead lets everybody in, in its own time",
  async (ahead) => {
    const { server, choose, shown, onComplete } = await flowOf();
    server.settings.aheadMs = ahead;
    const expires_at = new Date(Date.now() + ahead + 600_000).toISOString();
    server.answer(START, started({ expires_at }));
    await choose();
    // Somebody puts the clock right meanwhile.
    vi.setSystemTime(Date.now() + ahead);
    server.settings.aheadMs = 0;
    await passTime(580_000);
    expect(shown().phase).toBe("waiting");
    server.answer(STATUS, statusIs("completed"));
    await passTime(2000);
    expect(onComplete).toHaveBeenCalledOnce();
  },
);

test("time runs out on a hidden page too", async () => {
  const { choose, shown } = await flowOf();
  await setVisibility("hidden");
  await choose();
  await passTime(610_000);
  expect(shown()).toMatchObject({ phase: "failed", error: "Время для входа истекло. Начните заново." });
});

test.each([
  ["login", "failed"],
  ["reauthenticate", "recovery"],
] as const)("a lost exchange of a %s is never sent again", async (purpose, phase) => {
  const { server, choose, count, shown } = await flowOf(purpose);
  server.answer(STATUS, statusIs("completed"));
  server.answer(EXCHANGE, offline);
  await choose();
  await passTime(30_000);
  expect([shown().phase, count(EXCHANGE)]).toEqual([phase, 1]);
});

test("a result that could not be saved is handed over again, and its transaction is not cancelled", async () => {
  const { server, flow, choose, count, shown, onComplete } = await flowOf("reauthenticate");
  server.answer(STATUS, statusIs("completed"));
  const reason = "Для сохранения входа требуется системное хранилище паролей.";
  onComplete.mockRejectedValueOnce(new Error(reason));
  flow.open();
  await choose();
  expect(shown()).toMatchObject({ phase: "save", error: reason });
  await Promise.all([flow.save(), flow.save()]);
  await settle();
  expect(onComplete.mock.calls).toEqual([onComplete.mock.calls[0], onComplete.mock.calls[0]]);
  expect([shown().open, count(EXCHANGE), count(CANCEL)]).toEqual([false, 1, 0]);
});

test("a blocked popup leaves the flow waiting, and a new one is opened inside the next click", async () => {
  const { flow, choose, shown } = await flowOf("login", false);
  const popup = { opener: window, close() {}, location: { replace: vi.fn() } };
  const open = vi.fn().mockReturnValueOnce(null).mockReturnValue(popup);
  Object.assign(window, { open });
  await choose();
  expect(shown()).toMatchObject({ phase: "waiting", notice: expect.stringContaining("заблокировал") });
  const reopening = flow.reopenProvider();
  expect([open.mock.calls.length, popup.opener]).toEqual([2, null]);
  await reopening;
  expect([popup.location.replace.mock.calls, shown().notice]).toEqual([[["https://id.example/"]], ""]);
});
