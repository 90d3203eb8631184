import { chromium, type Browser, type BrowserContext, type BrowserContextOptions, type Page } from "playwright";
import { SAMPLE_CODE } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import {
  CALM_FAKE_DEVICES,
  chromiumLaunchOptions,
  FAKE_DEVICES,
  isPolicyViolation,
  SHORT_VISITS,
} from "../../scripts/chromium.ts";
import { withholdPictureInPicture } from "./pictureInPicture.ts";

export interface Person {
  id: string;
  phone: string;
}

export interface PersonOptions extends BrowserContextOptions {
  /** With a session already stored (the default), or by phone and code. */
  via?: "session" | "form";
  /**
   * "about:blank" for a test that calls `page.route`: a page that has loaded may send its next requests past it, unseen
   * by Playwright. For requests to the server, its faults are the simpler way.
   */
  path?: string;
  /** Called before anything loads. */
  watch?(context: BrowserContext): Promise<void>;
}

/** One person at their own browser profile. */
export interface PersonWindow {
  page: Page;
  context: BrowserContext;
  /** Uncaught errors and rejections of all its pages, and what their content security policy refused. */
  errors: Error[];
}

const WAIT_MS = 20_000;

/** Endless movements keep a machine without a graphics card busy, and show a flow nothing. */
export const STILL = { reducedMotion: "reduce" } as const;

export function launchBrowser(kind?: "light" | "full"): Promise<Browser> {
  const options = chromiumLaunchOptions(kind);
  return chromium.launch({
    ...options,
    args: [...options.args, ...(kind === "full" ? FAKE_DEVICES : [...CALM_FAKE_DEVICES, ...SHORT_VISITS])],
  });
}

/** Opens the messenger as this person, or signed out. It does not wait for the chats to show. */
export async function openPerson(
  browser: Browser,
  server: MessengerServer,
  person: Person | null,
  { via = "session", path = "/", watch, ...options }: PersonOptions = {},
): Promise<PersonWindow> {
  const opened = await preparePerson(browser, server, options);
  try {
    await watch?.(opened.context);
    // Playwright itself would store it through a hidden page, which takes a process of its own.
    if (person && via === "session") await storeSession(opened.page, server, person);
    await opened.page.goto(path);
    if (person && via === "form") await signInThroughForm(opened.page, person.phone);
  } catch (error) {
    await opened.context.close();
    throw new AggregateError([error, ...opened.errors], "The messenger did not open");
  }
  return opened;
}

/** A blank page in a new profile. Whoever times its first load signs it in with a `storedSession`. */
export async function preparePerson(
  browser: Browser,
  server: MessengerServer,
  options: BrowserContextOptions,
): Promise<PersonWindow> {
  const context = await browser.newContext({
    baseURL: server.origin,
    locale: "ru-RU",
    viewport: { width: 1280, height: 800 },
    ...options,
  });
  context.setDefaultTimeout(WAIT_MS);
  await withholdPictureInPicture(context);
  const errors: Error[] = [];
  context.on("weberror", (webError) => errors.push(webError.error()));
  context.on("console", (line) => {
    if (isPolicyViolation(line.text())) errors.push(new Error(line.text()));
  });
  return { page: await context.newPage(), context, errors };
}

async function storeSession(page: Page, server: MessengerServer, person: Person): Promise<void> {
  // Any document of that origin that is not the messenger.
  await page.goto(`${server.origin}/runtime-config.js`);
  await page.evaluate(
    (items) => {
      for (const { name, value } of items) localStorage.setItem(name, value);
    },
    sessionItems(server, person),
  );
}

/** Returns once the server has accepted the code. */
export async function signInThroughForm(page: Page, phone: string): Promise<void> {
  await page.getByLabel("Номер телефона", { exact: true }).fill(phone);
  await page.getByRole("button", { name: "Получить код" }).click();
  const code = page.getByLabel("Код подтверждения", { exact: true });
  await code.fill(SAMPLE_CODE);
  await page.getByRole("button", { name: "Продолжить", exact: true }).click();
  await code.waitFor({ state: "detached" });
}

/** Stored once, not at every load: the client replaces the tokens, and a reload has to find the new ones. */
export function storedSession(server: MessengerServer, person: Person): BrowserContextOptions["storageState"] {
  return { cookies: [], origins: [{ origin: server.origin, localStorage: sessionItems(server, person) }] };
}

function sessionItems(server: MessengerServer, person: Person) {
  const session = server.mintSession(person.id);
  return [
    { name: "velmo.auth.session", value: JSON.stringify(session) },
    { name: "velmo.device.id", value: session.currentDevice?.device_id ?? "" },
  ];
}
