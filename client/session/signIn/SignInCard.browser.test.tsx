import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import type { DesktopBridge, ServerRecord } from "../../../shared/desktop/bridge.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { sessionFeature } from "../feature.ts";
import type { SignInStep } from "../sessionState.ts";
import { createMemoryHost } from "../testing/memoryHost.ts";
import { type Answer, createScriptedServer, offline, refusal } from "../testing/scriptedServer.ts";
import { SignInCard } from "./SignInCard.tsx";
import { signInForm } from "./signInForm.ts";

const DISCOVERY = "GET /.well-known/velmo";
const INSTANCE = "11111111-1111-4111-8111-111111111111";
const BANK: ServerRecord = {
  origin: "https://bank.example",
  instanceId: INSTANCE,
  displayName: "Северный банк",
  schemaVersion: 1,
  apiVersion: 1,
  methods: ["phone_otp"],
  ssoPolicy: "optional",
  pushMode: "none",
};

function offers(methods: string[], sso_policy = "optional", instance_id = INSTANCE): Answer {
  const auth = { methods, sso_policy };
  return () => ({ schema_version: 1, api_version: 1, instance_id, display_name: "Банк", auth, push: { mode: "none" } });
}

async function showCard(discovery: Answer, step: SignInStep = "phone", bridge?: Partial<DesktopBridge>) {
  const server = createScriptedServer();
  server.answer(DISCOVERY, discovery);
  vi.stubGlobal("fetch", server.fetch);
  vi.stubGlobal("velmoDesktop", bridge);
  const app = createAppRuntime([sessionFeature]);
  await render(
    <AppContext value={app}>
      <SignInCard step={step} />
    </AppContext>,
  );
  return { ...server, app };
}

function hostOn(active: ServerRecord | null, more: Partial<DesktopBridge> = {}) {
  const host = createMemoryHost();
  host.servers = { ...host.servers, active };
  return { ...host.bridge, ...more };
}

const button = (name: string) => page.getByRole("button", { name });

afterEach(() => void vi.unstubAllGlobals());

test.each<[string, Answer, SignInStep, string]>([
  ["an old server without the document", refusal(404), "phone", "Получить код"],
  ["a server with the authenticator alone", offers(["authenticator"]), "phone", "Войти через Authenticator"],
  ["corporate sign-on only, whatever else is listed", offers(["phone_otp"], "required"), "phone", "Повторить проверку"],
  ["the profile step, whatever the methods", offers([], "required"), "profile", "Без фото"],
])("%s", async (_name, discovery, step, action) => {
  await showCard(discovery, step);
  await expect.element(button(action)).toBeVisible();
  expect(button("Получить код").query() !== null).toBe(action === "Получить код");
});

test("a server without a form still tells why the session has ended and what has failed", async () => {
  const { app } = await showCard(offers([], "required"));
  const errorText = "Разблокируйте системное хранилище паролей.";
  app.slice(statusLine).set({ statusText: "Сессия истекла. Войдите снова по номеру телефона.", errorText });
  await expect.element(page.getByText(/^Сессия истекла\. Корпоративный вход временно недоступен\./)).toBeVisible();
  await expect.element(page.getByRole("alert")).toHaveTextContent(errorText);
});

test("someone invited whom no code can reach is offered the authenticator, even if no other channel is", async () => {
  const { app } = await showCard(offers(["phone_otp", "authenticator"]));
  app.slice(signInForm).set({ inviteCodeInput: "AB12" });
  await expect.element(button("Получить код")).toBeVisible();
  expect(button("Войти через Authenticator").query()).toBeNull();
  app.slice(signInForm).set({ failedAvailableChannels: [] });
  await expect.element(button("Войти через Authenticator")).toBeVisible();
});

test.each<[string, Answer]>([
  ["is unreachable", offline],
  ["has lost its document", refusal(404)],
  ["is another installation now", offers(["phone_otp"], "optional", INSTANCE.replaceAll("1", "2"))],
])("no number is asked for while the chosen server %s", async (_name, discovery) => {
  const server = await showCard(discovery, "phone", hostOn(BANK));
  await expect.element(page.getByText(/Не удалось проверить способы входа/)).toBeVisible();
  expect(page.getByLabelText("Номер телефона").query()).toBeNull();
  server.answer(DISCOVERY, offers(["phone_otp"]));
  await button("Повторить проверку").click();
  await expect.element(page.getByLabelText("Номер телефона")).toHaveFocus();
});

test("a server is probed, confirmed and handed back as it came, without a code being asked for", async () => {
  const refused = new Error("Error invoking remote method 'velmo-desktop:probe-server': Error: Сервер недоступен.");
  const probeServer = vi.fn().mockRejectedValueOnce(refused).mockResolvedValue(BANK);
  const selectServer = vi.fn().mockResolvedValue({ ok: true });
  const server = await showCard(offers(["phone_otp"]), "phone", hostOn(null, { probeServer, selectServer }));
  await expect.element(button("Получить код")).toBeVisible();

  await button("Корпоративный сервер").click();
  await userEvent.keyboard("{Escape}");
  await expect.element(button("Корпоративный сервер")).toHaveFocus();
  await userEvent.keyboard("{Enter}bank.example{Enter}");
  await expect.element(page.getByRole("alert")).toHaveTextContent("Сервер недоступен.");
  // Until then an Enter still belongs to the first try, and nobody has read the answer any sooner.
  await new Promise(requestAnimationFrame);
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText(BANK.displayName)).toBeVisible();
  await userEvent.keyboard("{Enter}");
  await button("Использовать этот сервер").click();

  await expect.element(button("Подключаем…")).toBeDisabled();
  expect([probeServer.mock.calls.length, selectServer.mock.calls]).toEqual([2, [[BANK]]]);
  expect(server.routes().filter((route) => route.includes("/auth/request"))).toEqual([]);
});
