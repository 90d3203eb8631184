import { describe, expect, onTestFinished, test, vi } from "vitest";
import { offline } from "../../testing/scriptedServer.ts";
import { passTime, settle } from "../../testing/sessionRig.ts";
import { BANK, createSsoRig, inMinutes, USER, uuid } from "../../testing/ssoRig.ts";
import { createIdentityList } from "./identityList.ts";
import { createPhoneAttachmentFlow } from "./phoneAttachmentFlow.ts";

describe("the list of identities", () => {
  const LIST = "GET /v1/auth/identities";
  const identity = { id: uuid(3), provider_id: BANK.id };

  async function listWith(...identities: object[]) {
    const { server, link } = createSsoRig();
    server.answer(LIST, () => ({ identities }));
    const list = createIdentityList(await link());
    onTestFinished(list.start());
    await settle();
    return { server, list, shown: list.store.getState };
  }

  test("takes a link for done only once the server lists it", async () => {
    const { server, list, shown } = await listWith({ ...identity, unlinked_at: inMinutes(-1) });
    const result = { identity_id: identity.id, provider_id: BANK.id };
    await expect(list.confirmLinked(result)).rejects.toThrow("Не удалось подтвердить привязку");
    server.answer(LIST, () => ({ identities: [identity] }));
    await list.confirmLinked(result);
    expect(shown()).toMatchObject({ identities: [identity], error: "", notice: expect.stringContaining("подключён") });
  });

  test("reports an unlink that left the identity in place as a failure, and allows no other until it is read again", async () => {
    const { server, list, shown } = await listWith(identity);
    const unlink = `POST /v1/auth/identities/${identity.id}/unlink`;
    server.answer(unlink, () => ({ revoked_sessions: 0 }));
    list.choose(identity);
    await Promise.all([list.unlinkChosen(), list.unlinkChosen()]);
    list.choose(identity);
    expect(shown()).toMatchObject({ notice: "", chosen: null, error: expect.stringContaining("ещё показывает") });
    expect(server.sent(unlink)).toHaveLength(1);
  });
});

describe("attaching a phone", () => {
  const PROFILE = "GET /v1/profile/me";
  const REQUEST = "POST /v1/auth/identities/phone/start";
  const CONFIRM = "POST /v1/auth/identities/phone/confirm";
  const profile = (phone_last4: string) => () => ({
    user: { id: USER.id, has_phone: phone_last4 !== "", phone_last4 },
  });

  async function askedForCode(phone = "8 (999) 123-45-67") {
    const { server, link } = createSsoRig();
    server.answer(PROFILE, profile(""));
    server.answer(REQUEST, () => ({ id: uuid(4), expires_at: inMinutes(5) }));
    server.answer(CONFIRM, () => ({ ok: true }));
    const onAttached = vi.fn();
    const flow = createPhoneAttachmentFlow(await link(), USER.id, onAttached);
    onTestFinished(flow.start());
    await settle();
    await flow.open();
    flow.store.setState({ phone });
    await flow.requestCode();
    flow.store.setState({ code: "123456" });
    return { server, flow, onAttached, shown: flow.store.getState };
  }

  test.each(["+0991234567", "+7 999 12x-45-67"])("%s is corrected in place, without a request", async (phone) => {
    const { server, shown } = await askedForCode(phone);
    expect([shown().step, shown().error, server.sent(REQUEST)]).toEqual([
      "phone",
      expect.stringContaining("целиком"),
      [],
    ]);
  });

  test("a confirmation whose answer was lost is found out by a check, not sent again", async () => {
    const { server, flow, shown, onAttached } = await askedForCode();
    server.answer(CONFIRM, offline);
    await flow.confirmCode();
    expect(shown()).toMatchObject({ step: "uncertain", code: "" });
    server.answer(PROFILE, profile("4567"));
    await flow.check();
    expect([shown().step, server.sent(CONFIRM).length]).toEqual(["done", 1]);
    expect(onAttached.mock.calls).toEqual([[{ user_id: USER.id, has_phone: true, phone_last4: "4567" }]]);
  });

  test("no new code is offered while the profile lags behind an accepted one", async () => {
    const { flow, shown, onAttached } = await askedForCode();
    await flow.confirmCode();
    await flow.check();
    expect(shown()).toMatchObject({ step: "uncertain", error: expect.stringContaining("профиль ещё не обновлён") });
    expect(onAttached).not.toHaveBeenCalled();
  });

  test("a code is not sent after its request has run out", async () => {
    const { server, flow, shown } = await askedForCode();
    await passTime(310_000);
    await flow.confirmCode();
    expect([shown().step, server.sent(CONFIRM)]).toEqual(["uncertain", []]);
    await flow.check();
    expect(shown()).toMatchObject({ step: "phone", link: null, phone: "+79991234567" });
  });
});
