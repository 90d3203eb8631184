import assert from "node:assert/strict";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator, Page } from "playwright";
import { preparePerson, type PersonWindow, storedSession } from "../../e2e/harness/browser.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { generatedChat, type GeneratedSize } from "../../platform/messenger/sample/generated.ts";
import { startMessengerServer, type MessengerServer } from "../../platform/messenger/server.ts";
import type { Stage } from "./measurement.ts";

/** A made-up organisation on a server of its own. Leaving it closes its windows, and fails if a page has thrown. */
export interface Workplace extends AsyncDisposable {
  server: MessengerServer;
  /** A blank page in a new profile that holds Павел's session. */
  newWindow(): Promise<PersonWindow>;
  /** The messenger with this chat of the list open, once the editor has loaded. */
  openAtChat(index: number): Promise<Page>;
  /** Another window that shows what this page shows now, without any script. */
  openCopy(page: Page): Promise<Page>;
}

const COPY_PAGE = "finished-html.html";

export async function openWorkplace({ browser, clientDir }: Stage, generated: GeneratedSize): Promise<Workplace> {
  const server = await startMessengerServer({ clientDir, generated, answers: false });
  const windows: PersonWindow[] = [];

  async function newWindow() {
    const opened = await preparePerson(browser, server, { storageState: storedSession(server, PEOPLE.pavel) });
    windows.push(opened);
    return opened;
  }

  return {
    server,
    newWindow,
    async openAtChat(index) {
      const { page } = await newWindow();
      await page.goto("/");
      await openChat(page, index);
      return page;
    },
    async openCopy(page) {
      writeFileSync(join(clientDir, COPY_PAGE), (await page.content()).replace(/<script.*?<\/script>/gs, ""));
      const { page: copy } = await newWindow();
      await copy.goto(COPY_PAGE);
      return copy;
    },
    async [Symbol.asyncDispose]() {
      await Promise.all(windows.map(({ context }) => context.close()));
      await server.close();
      assert.deepEqual(
        windows.flatMap(({ errors }) => errors),
        [],
      );
    },
  };
}

export function chatRow(page: Page, index: number): Locator {
  return page.locator(".chatRow", { has: page.getByText(generatedChat(index).title, { exact: true }) });
}

/** Not by a real press, which would allow notification sounds: their cost has nothing to do with any measurement. */
export async function openChat(page: Page, index: number): Promise<void> {
  await chatRow(page, index).dispatchEvent("click");
  await page.locator(".threadHeader").getByText(generatedChat(index).title, { exact: true }).waitFor();
  await page.locator('.threadBody[aria-busy="false"]').waitFor();
  await page.locator(".composerRichInput").waitFor();
}

/** Opens a chat from anywhere in a long list: a message of Марина's brings it to the top first. */
export async function visitChat({ server }: Workplace, page: Page, index: number): Promise<void> {
  const { id, title } = generatedChat(index);
  server.post(PEOPLE.marina.id, id, "Посмотрите, пожалуйста");
  // All in the page: a locator or a handle would leave objects of its own there.
  await page.evaluate(async (wanted) => {
    const named = (selector: string) =>
      [...document.querySelectorAll<HTMLElement>(selector)].find(({ textContent }) => textContent === wanted);
    const deadline = Date.now() + 30_000;
    async function until(isDone: () => unknown) {
      while (!isDone()) {
        if (Date.now() > deadline) throw new Error(`${wanted} did not open`);
        await new Promise(requestAnimationFrame);
      }
    }
    await until(() => named(".chatRow *"));
    named(".chatRow *")?.click();
    await until(() => named(".threadHeader *") && document.querySelector('.threadBody[aria-busy="false"] .messageRow'));
  }, title);
}

/** Goes up through the open chat until exactly this many messages are in the document, then back to its end. */
export async function scrollThroughHistory(page: Page, length: number): Promise<void> {
  const body = page.locator(".threadBody");
  await page.waitForFunction(
    (wanted) => {
      const element = document.querySelector(".threadBody");
      element?.dispatchEvent(new WheelEvent("wheel", { deltaY: -1 }));
      element?.scrollTo({ top: 0 });
      return document.getElementsByClassName("messageRow").length >= wanted;
    },
    length,
    { polling: 20, timeout: 180_000 },
  );
  await page.locator(".threadBadges > button").last().dispatchEvent("click");
  await page.locator(".threadBadges > button").waitFor({ state: "detached" });
  assert.equal(await body.evaluate((element) => element.getElementsByClassName("messageRow").length), length);
}
