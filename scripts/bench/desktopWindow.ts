import assert from "node:assert/strict";
import { setTimeout as delay } from "node:timers/promises";
import { chromium, type Page } from "playwright";
import type { HostUnderTest } from "../../platform/electron/testing/hostUnderTest.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";

const WAIT_MS = 60_000;

/** The window whose address has this text. */
export async function findWindow({ controls }: Pick<HostUnderTest, "controls">, text: string): Promise<Page> {
  await until(async () => (await controls.windows()).some(({ url, loading }) => !loading && url.includes(text)));
  const browser = await chromium.connectOverCDP(await controls.debuggingAddress(), { noDefaults: true });
  const pages = browser.contexts().flatMap((context) => context.pages());
  const page = pages.find((candidate) => candidate.url().includes(text.replace("app://renderer", "renderer.app")));
  assert(page, `${text} is not shown`);
  return page;
}

/** The messenger's window, signed in as this person. */
export async function openMessenger(
  host: Pick<HostUnderTest, "controls">,
  server: MessengerServer,
  person: { id: string },
): Promise<Page> {
  const page = await findWindow(host, "app://renderer");
  await page.getByLabel("Номер телефона", { exact: true }).waitFor();
  await page.evaluate((session) => {
    localStorage.setItem("velmo.device.id", session.currentDevice?.device_id ?? "");
    velmoDesktop?.writeSession(session);
  }, server.mintSession(person.id));
  await page.reload();
  return page;
}

export async function until(isDone: () => boolean | Promise<boolean>, intervalMs = 20): Promise<void> {
  const deadline = Date.now() + WAIT_MS;
  while (!(await isDone())) {
    assert(Date.now() < deadline, "It did not come");
    await delay(intervalMs);
  }
}
