/*
 * Takes people through signing up, signing in and leaving, by phone code, spoken code or
 * authenticator, with and without an invitation. The small helpers name the recurring steps, and
 * the profile button serves throughout as the sign that someone is in. Several tests open two tabs
 * of one browser context, which share storage, to check that a session begins and ends in both.
 * What remains after leaving is read from the page and from storage, so that nothing typed by one
 * person reaches the next.
 */
import type { Page } from "playwright";
import { describe, expect } from "vitest";
import { timeCode } from "../../platform/messenger/accounts/timeCodes.ts";
import {
  CHATS,
  PEOPLE,
  SAMPLE_CODE,
  SAMPLE_CONFERENCE_LINK,
  SAMPLE_INVITE,
} from "../../platform/messenger/sample/facts.ts";
import { signInThroughForm } from "../harness/browser.ts";
import { test } from "../harness/fixtures.ts";
import { openPlanner } from "../planning/plannerPage.ts";

const NEW_PHONE = "+79215550142";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const field = (page: Page, label: string) => page.getByLabel(label, { exact: true });
const shell = (page: Page) => button(page, "Открыть профиль");
const chatList = (page: Page) => page.getByRole("list", { name: "Список чатов" });

async function finishSigningUp(page: Page) {
  await button(page, "Принять и продолжить").click();
  await field(page, "Имя").fill("Нина");
  await field(page, "Фамилия").fill("Белова");
  await button(page, "Без фото").click();
  await shell(page).waitFor();
}

/**
 * Stops at the menu item, because unsent drafts raise a question before the session ends. signOut
 * is for the case where nothing is unsent.
 */
async function askToSignOut(page: Page) {
  await shell(page).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Выйти" }).click();
}

async function signOut(page: Page) {
  await askToSignOut(page);
  await page.getByText("Вы вышли из аккаунта.").waitFor();
}

describe("where signing up takes an invitation", () => {
  // The short wait lets the test ask for another delivery of the code almost at once.
  test.override({ serverOptions: { inviteOnly: true, resendWaitSeconds: 1 } });

  test("a newcomer waits, is invited, has the code spoken, and comes in with a photo", async ({
    server,
    openPerson,
  }) => {
    const { page } = await openPerson(null);
    await page.locator("input[type=tel]:focus").waitFor();
    // The ten digits go in without a country prefix, which the field supplies: the result is the
    // +79215550142 used further down. The newline submits.
    await page.keyboard.type("9215550142\n");
    // The invitation field must itself hold the focus, which is why the two locators are joined.
    await page.getByPlaceholder("Приглашение из ссылки").and(page.locator(":focus")).waitFor();
    await button(page, "Встать в лист ожидания").click();
    await button(page, "Вы уже в листе ожидания").waitFor();
    // A whole link in lower case is pasted instead of a bare code, so the field has to pick the
    // code out and disregard its case.
    await page.getByLabel("Код приглашения").fill(`${server.origin}/?invite=${SAMPLE_INVITE.toLowerCase()}`);
    await button(page, "Получить код").click();

    await button(page, "Звонок с кодом").click();
    await page.getByText("Текущий способ доставки: звонок с кодом").waitFor();
    await field(page, "Код подтверждения").fill("000001");
    await button(page, "Продолжить").click();
    await page.getByRole("alert").waitFor();
    // After the refusal the focus returns to the field. The right code is typed without clearing
    // it, so the refused digits must not remain in front.
    await page.locator("input[autocomplete=one-time-code]:focus").waitFor();
    await page.keyboard.type(SAMPLE_CODE);
    await page.keyboard.press("Enter");

    await button(page, "Принять и продолжить").click();
    // Leaving between the terms and the name checks that sign-up can be resumed: after the next
    // sign-in the profile form comes without the terms being asked again.
    await button(page, "Выйти из аккаунта").click();
    await signInThroughForm(page, NEW_PHONE);
    await field(page, "Добавить фото профиля").setInputFiles("resources/public/velmo-favicon.png");
    await page.locator(".signInPhoto img").waitFor();
    await field(page, "Имя").fill("Нина");
    await field(page, "Фамилия").fill("Белова");
    // Holding the request freezes the form in mid-save, so that its locked fields can be checked.
    // remove() then lets the save finish.
    const saving = server.faults.hold("PUT /v1/profile/me");
    await button(page, "Продолжить").click();
    await saving.next();
    expect(await field(page, "Фамилия").isEditable()).toBe(false);
    saving.remove();
    await shell(page).locator("img").waitFor();
    // The inviter's own list must name the newcomer who used the code.
    expect(await server.request(PEOPLE.pavel.id, "GET /v1/invites")).toMatchObject({
      invites: [{ status: "used", used_user_label: "Нина Белова" }],
    });
  });

  test("the guest of a conference needs none", async ({ openPerson }) => {
    const { page } = await openPerson(null, { path: "/conference/gone" });
    await page.getByRole("heading", { name: "Ссылка недоступна" }).waitFor();
    // The array has one element, so a dead link must offer this one button and no others.
    expect(await page.getByRole("button").allTextContents()).toEqual([expect.stringContaining("Открыть приложение")]);

    await page.goto(`/conference/${SAMPLE_CONFERENCE_LINK}`);
    await page.getByRole("button", { name: "Войти в веб-версии" }).click();
    await page.locator("input[type=tel]:focus").waitFor();
    await button(page, "Способы входа").click();
    // Enter goes to whatever has the focus after stepping back, so the way to the form must be
    // open to the keyboard.
    await page.keyboard.press("Enter");
    await signInThroughForm(page, NEW_PHONE);
    await finishSigningUp(page);
    // The conference is remembered through the whole sign-up, which ends at its entry form rather
    // than in the chats.
    await page.getByRole("form", { name: "Вход в конференцию" }).waitFor();

    // The link is spent: neither a sign-out nor a reload brings its page back.
    await signOut(page);
    await page.reload();
    await page.getByRole("heading", { name: "Вход в Велмо Мессенджер" }).waitFor();
  });
});

test("a code that was sent finds its field after second thoughts and after a reload, but not the next person", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(null);
  await field(page, "Номер телефона").fill(PEOPLE.pavel.phone);
  await button(page, "Получить код").click();
  // Asking again for the same number must lead back to the code that was already sent. The count
  // of one request below covers this and the reload together.
  await button(page, "Изменить номер").click();
  await button(page, "Получить код").click();
  await field(page, "Код подтверждения").waitFor();
  await page.reload();
  await field(page, "Код подтверждения").fill(SAMPLE_CODE);
  expect(server.requests("POST /v1/auth/request-otp")).toHaveLength(1);
  await page.keyboard.press("Enter");
  await signOut(page);
  await page.reload();
  // The bare prefix shows that the previous person's number was not kept.
  expect(await field(page, "Номер телефона").inputValue()).toBe("+7");
});

test("an authenticator that was set up once is asked for in place of a code", async ({ server, openPerson }) => {
  const { page } = await openPerson(null);
  await field(page, "Номер телефона").fill(NEW_PHONE);
  await button(page, "Получить код").click();
  await button(page, "Войти через Authenticator").click();
  // The authenticator link carries its secret as a query parameter. If there is no link, new URL
  // throws on the empty string and the test stops here.
  const link = await page.getByRole("link", { name: "Открыть приложение-аутентификатор" }).getAttribute("href");
  const secret = new URL(link ?? "").searchParams.get("secret") ?? "";
  // The test computes the code from the secret and the current time, as an authenticator
  // application would.
  await field(page, "Код из приложения").fill(timeCode(secret, Date.now()));
  await button(page, "Продолжить").click();
  await finishSigningUp(page);
  await signOut(page);

  await field(page, "Номер телефона").fill(NEW_PHONE);
  await button(page, "Получить код").click();
  // The application's code is now asked for directly, without choosing the authenticator first.
  await field(page, "Код из приложения").fill(timeCode(secret, Date.now()));
  await button(page, "Продолжить").click();
  await shell(page).waitFor();
  // The single request comes from the first visit, before the authenticator was chosen; the second
  // visit must send none.
  expect(server.requests("POST /v1/auth/request-otp")).toHaveLength(1);
});

test("two tabs share a session, leave it together, and the next person finds nothing of it", async ({ openPerson }) => {
  const { page, context } = await openPerson(PEOPLE.pavel);
  await chatList(page).getByText(CHATS.launch.title).click();
  await page.getByRole("textbox").last().fill("Личный черновик");
  // By then it is on its way to the device, where the second tab finds it.
  await chatList(page).getByText("Черновик: Личный черновик").waitFor();
  const second = await context.newPage();
  await second.goto("/");
  await chatList(second).waitFor();

  // Signing out from the tab where nothing was typed still has to warn about the draft written in
  // the other.
  await askToSignOut(second);
  await second.getByRole("alertdialog", { name: "Не отправлено: 1 черновик. Выйти и удалить?" }).waitFor();
  await button(second, "Выйти и удалить").click();
  // The first tab must return to the sign-in form without being touched, and the second must later
  // follow the new sign-in the same way.
  await field(page, "Номер телефона").waitFor();
  await signInThroughForm(page, NEW_PHONE);
  await finishSigningUp(page);
  await shell(second).waitFor();
  const traces = new RegExp(`${CHATS.launch.title}|Личный черновик`);
  for (const tab of [page, second]) expect(await tab.locator("body").textContent()).not.toMatch(traces);
  // Two neighbouring runs of three or more lower-case Cyrillic letters count as readable text:
  // "Личный черновик" matches from its second letter on. This catches leftovers other than the
  // known ones.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toMatch(/[а-я]{3,} [а-я]{3,}/);
});

test("without a network one can still sign out, and leaves nothing behind", async ({ openPerson }) => {
  const { page, context } = await openPerson(PEOPLE.pavel, { path: `/?conversation=${CHATS.pavelMarina.id}` });
  await page.locator(".composerRichInput:focus").waitFor();
  await page.keyboard.insertText("Личное");
  await shell(page).click({ button: "right" });
  const leave = page.getByRole("menuitem", { name: "Выйти" });
  // The menu is opened while the network is still there, so that only the sign-out itself happens
  // offline.
  await leave.waitFor();
  await context.setOffline(true);
  await leave.click();
  await button(page, "Выйти и удалить").click();
  await expect.poll(() => page.evaluate(() => localStorage.getItem("velmo.auth.session"))).toBeNull();
});

test("a session that the server ends takes along what was typed, in every tab", async ({ server, openPerson }) => {
  const { page, context } = await openPerson(PEOPLE.pavel);
  // The unsaved title is typed in both tabs, because each has to drop its own.
  const tabs = [page, await context.newPage()];
  await tabs[1]?.goto("/");
  for (const tab of tabs) {
    await openPlanner(tab);
    await field(tab, "Название").fill("Личное");
  }
  server.revokeSessions(PEOPLE.pavel.id);
  for (const tab of tabs) {
    await field(tab, "Номер телефона").waitFor();
    // sessionStorage belongs to one tab, so the check is made in each. Polling allows the clean-up
    // to finish after the sign-in form has appeared.
    const stored = () => tab.evaluate(() => JSON.stringify([localStorage, sessionStorage]));
    await expect.poll(stored).not.toMatch("Личное");
  }
});

test("new terms interrupt a session, and a revocation ends it", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await chatList(page).waitFor();
  server.publishTerms();
  await page.reload();
  // A reload under new terms asks for consent but keeps the session: the chats return without
  // signing in.
  await button(page, "Принять и продолжить").click();
  await chatList(page).getByText(CHATS.launch.title).waitFor();

  // Revocation should find a live connection, so the test waits until the reloaded page has
  // exactly one socket.
  await expect.poll(() => server.sockets.count(PEOPLE.pavel.id)).toBe(1);
  server.revokeSessions(PEOPLE.pavel.id);
  await page.getByText(/Войдите снова/).waitFor();
  expect(await page.evaluate(() => localStorage.getItem("velmo.auth.session"))).toBeNull();
});

test("a dark device starts dark on a light system, before the server has answered", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, { colorScheme: "light" });
  await shell(page).waitFor();
  // The device's theme is changed straight on the server with the page's own token, so the running
  // page learns of it on the reload.
  await page.evaluate(async () => {
    const { accessToken } = JSON.parse(localStorage.getItem("velmo.auth.session") ?? "");
    const body = JSON.stringify({ appearance: "dark", light_theme: "mint" });
    await fetch("/v1/auth/devices/me", { method: "PUT", headers: { Authorization: `Bearer ${accessToken}` }, body });
  });
  await page.reload();
  await page.locator("html[data-theme=dark]").waitFor();

  // With the token refresh held back, the dark theme has to come from what the device remembers.
  // Waiting for next() shows that the page has got as far as asking.
  const refreshes = server.faults.hold("POST /v1/auth/refresh");
  await page.reload();
  await refreshes.next();
  expect(await page.locator("html").getAttribute("data-theme")).toBe("dark");
  refreshes.remove();
  await signOut(page);
  // Signing out drops the remembered theme, and the page follows the light system again.
  await page.locator("html[data-theme=light]").waitFor();
});

test("the page links to its licences, and to installers only where the deployment has some", async ({ openPerson }) => {
  const { page } = await openPerson(null);
  await field(page, "Номер телефона").waitFor();
  expect(await page.getByText("Велмо на ваших устройствах").count()).toBe(0);
  // The licence file is fetched through the address in the page's head, so a broken link fails
  // here as well as a missing text.
  const notices = await page.request.get((await page.locator("link[rel=license]").getAttribute("href")) ?? "");
  expect(await notices.text()).toMatch(/## react-dom[^]*Open Font License/);

  // The deployment's configuration is replaced before the reload. Without the base address the
  // section was absent; with it the Windows link is that address followed by velmo.exe.
  const body = 'window.__VELMO_CONFIG__ = { downloadsBaseUrl: "https://files.example/velmo/" };';
  await page.route("**/runtime-config.js", (route) => route.fulfill({ body, contentType: "text/javascript" }));
  await page.reload();
  await page.getByText("Велмо на ваших устройствах").click();
  const installer = page.getByRole("link", { name: "Windows" });
  expect(await installer.getAttribute("href")).toBe("https://files.example/velmo/velmo.exe");
});
