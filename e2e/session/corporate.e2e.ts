/*
 * Walks corporate sign-on from the messenger's panel through the provider's window and back, for
 * required, voluntary, linked and desktop use. The helpers split that path: openProvider catches
 * the window, chooseAccount presses an account in it, and signOn joins the two and waits for the
 * panel to go. Tests that need to interfere halfway call the first two themselves. Server faults
 * and forced expiry bring about the refusals and lapsed sessions, and each recovery is judged by
 * what the messenger then shows.
 */
import type { Page } from "playwright";
import { describe, expect } from "vitest";
import { WORK_ACCOUNTS, type WorkAccount } from "../../platform/messenger/corporate/directory.ts";
import { CHATS, PEOPLE, SAMPLE_CODE } from "../../platform/messenger/sample/facts.ts";
import { signInThroughForm } from "../harness/browser.ts";
import { bubbles, chatRow, fieldText, openChat, signOut, write } from "../harness/chatPage.ts";
import { test } from "../harness/desktop.ts";

const BANK = "Северный банк";
const PARTNERS = "Партнёры и подрядчики";
const CANCEL = "POST /v1/auth/sso/transactions/:id/cancel";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const panel = (page: Page) => page.getByRole("region", { name: "Корпоративный вход", exact: true });

/**
 * The wait for the new window starts before the press, since a window that opened earlier than the
 * listener would be missed. The name defaults to the bank and need not match the button's whole
 * label.
 */
async function openProvider(page: Page, name = BANK): Promise<Page> {
  const [popup] = await Promise.all([
    page.context().waitForEvent("page"),
    panel(page).getByRole("button", { name }).click(),
  ]);
  return popup;
}

/** The messenger may close the provider's window at any moment after the press, so nothing is awaited in it. */
function chooseAccount(provider: Page, { email }: WorkAccount): Promise<void> {
  return provider.getByRole("button", { name: email }).click({ noWaitAfter: true });
}

/**
 * The entry is a parameter because the same path also serves to confirm a session that already
 * exists. The detached panel is the sign that the messenger has taken the result.
 */
async function signOn(page: Page, account: WorkAccount, entry = "Войти через компанию"): Promise<void> {
  await button(page, entry).click();
  await chooseAccount(await openProvider(page), account);
  await panel(page).waitFor({ state: "detached" });
}

async function openAccountSettings(page: Page): Promise<void> {
  await button(page, "Открыть профиль").click();
  await page.getByRole("button", { name: "Аккаунт и безопасность" }).click();
}

describe("where corporate sign-on is required", () => {
  // The policy holds for this group alone; the tests below it run with the default options.
  test.override({ serverOptions: { ssoPolicy: "required" } });

  test("one gives up, is turned back by the provider, and then finds the company by e-mail", async ({
    server,
    openPerson,
  }) => {
    const { page } = await openPerson(null);
    await page.getByText("Войдите через корпоративную учётную запись.").waitFor();
    // Without a single text box there is no phone number to type, so the company is the way in.
    expect(await page.getByRole("textbox").count()).toBe(0);

    await button(page, "Войти через компанию").click();
    const abandoned = await openProvider(page);
    await abandoned.getByRole("heading", { name: "Выберите учётную запись" }).waitFor();
    await button(page, "Вернуться к способам входа").click();
    // Both facts are polled as a pair: the abandoned window has to close, and the server has to
    // have answered the cancellation with 200.
    await expect.poll(() => [abandoned.isClosed(), server.requests(CANCEL)[0]?.status]).toEqual([true, 200]);

    // The focus is back on the entry.
    await page.keyboard.press("Enter");
    // This time the refusal comes from the provider's side. The press may close its own window,
    // hence noWaitAfter.
    await button(await openProvider(page), "Отменить вход").click({ noWaitAfter: true });
    await page.getByText("Вход отменён или завершён. Начните заново.").waitFor();
    await button(page, "Начать заново").click();

    await button(page, "Найти компанию по email").click();
    // The address goes to whatever has the focus, so the search must focus its field by itself.
    // The capitals check that the domain is matched regardless of case, and the newline submits.
    await page.keyboard.type("Orlov@Partner.Example\n");
    // textContent joins the company's name and the hint with nothing between them.
    await expect
      .poll(() => panel(page).locator(".listRow").first().textContent())
      .toBe(`${PARTNERS}Подходит по домену email`);

    // The refusal names 900 seconds, but the pattern wants exactly two digits before the unit:
    // "900 с" would not match, while a number from 10 to 99 would.
    server.faults.refuse("POST /v1/auth/sso/resolve", { status: 429, retryAfterSeconds: 900 });
    await button(page, "Найти способ входа").click();
    await page.getByRole("button", { name: /Повторить через \d\d с/, disabled: true }).waitFor();

    // A limited lookup must not bar the companies already on offer, so the bank can still be
    // opened from the panel.
    await chooseAccount(await openProvider(page), WORK_ACCOUNTS.pavel);
    await chatRow(page, CHATS.launch.title).waitFor();
  });
});

test("a lapsed session is recovered with its unsent words, and the next person sees none of them", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(null);
  await signOn(page, WORK_ACCOUNTS.pavel);
  await openChat(page, CHATS.launch.title);
  // This draft stays behind in a chat that is no longer open when the session lapses, unlike the
  // text typed below.
  await page.keyboard.insertText("Тайный черновик");
  await openChat(page, CHATS.pavelMarina.title);
  // Together the two faults keep the message unconfirmed. Waiting for sends.next() makes sure that
  // the request has set out before more is typed and the session ends.
  const sends = server.faults.hold("POST /v1/conversations/:id/messages");
  const outage = server.faults.drop("POST /v1/conversations/:id/messages");
  await write(page, "Не успело уйти");
  await sends.next();
  await page.keyboard.insertText("Недописанное");

  server.expireCorporateSessions(PEOPLE.pavel.id);
  await page.getByRole("heading", { name: "Подтвердите вход" }).waitFor();
  // Both faults are lifted before signing on again, so what is restored later is not disturbed by
  // them.
  sends.remove();
  outage.remove();
  await button(page, "Подтвердить корпоративный вход").click();
  // The stored session is gone as soon as confirmation is asked for, before the provider has
  // answered.
  expect(await page.evaluate(() => localStorage.getItem("velmo.auth.session"))).toBeNull();
  const provider = await openProvider(page);
  // Another employee's account must not take over the lapsed session: the provider's window shows
  // an alert and stays open for a second choice.
  await chooseAccount(provider, WORK_ACCOUNTS.marina);
  await provider.getByRole("alert").waitFor();
  await chooseAccount(provider, WORK_ACCOUNTS.pavel);

  // Three kinds of unsent words come back, each in its place: a draft in the chat list, the open
  // chat's text in the composer, and the interrupted message as a failed bubble.
  await chatRow(page, CHATS.launch.title).getByText("Тайный черновик").waitFor();
  await fieldText(page).toBe("Недописанное");
  await bubbles(page, "Не успело уйти").locator(".bubbleFailed").waitFor();
  // A message posted on the server now shows that live delivery works again in the recovered
  // session.
  server.post(PEOPLE.marina.id, CHATS.pavelMarina.id, "С возвращением");
  await bubbles(page, "С возвращением").waitFor();

  // The second lapse takes the other way out: the person leaves, and somebody else signs in on the
  // same page.
  server.expireCorporateSessions(PEOPLE.pavel.id);
  await button(page, "Вернуться к входу").click();
  await signInThroughForm(page, PEOPLE.marina.phone);
  await openChat(page, PEOPLE.pavel.name);
  // The shared chat is awaited first, because the absence check below would pass trivially on a
  // page that had not loaded its chats. textContent also covers text that is in the document but
  // not displayed.
  await chatRow(page, CHATS.launch.title).waitFor();
  expect(await page.locator("body").textContent()).not.toMatch(/Тайный черновик|Недописанное|Не успело уйти/);
});

test("a newcomer confirms her session, attaches a phone, and may only then do without the work identity", async ({
  openPerson,
}) => {
  const phone = "+79215550142";
  const { page } = await openPerson(null);
  await signOn(page, WORK_ACCOUNTS.newcomer);
  await button(page, "Принять и продолжить").click();
  await openAccountSettings(page);
  // Unlinking and attaching a phone come after this confirmation, which goes through the provider
  // a second time.
  await signOn(page, WORK_ACCOUNTS.newcomer, "Подтвердить корпоративный вход");
  await page.getByText("Корпоративный вход подтверждён.").waitFor();

  // The first attempt has to fail, since the work identity is still the only way into the account.
  // The same two presses succeed once a phone is attached.
  await button(page, `Отключить ${BANK}`).click();
  await button(page, "Подтвердить отключение").click();
  await page.getByText(/Нужен другой доступный способ входа.*Обновите список/).waitFor();
  await button(page, "Обновить способы входа").click();

  await button(page, "Привязать телефон").click();
  // The number is typed in its national form: 8 (921) 555-01-42 has to become +79215550142, with
  // which she signs in at the end.
  await page.getByLabel("Номер для привязки").fill("8 (921) 555-01-42");
  await page.keyboard.press("Enter");
  // The code is filled in but not yet submitted, so that the other tab can renew the tokens in
  // between.
  await page.locator("[autocomplete=one-time-code]:focus").fill("000000");
  // Another tab renews the tokens of both.
  const otherTab = await page.context().newPage();
  await otherTab.goto(page.url());
  await button(otherTab, "Открыть профиль").waitFor();
  await otherTab.close();
  // This submission ends with an open result. The check that follows asks for a code again, and
  // the sample code then completes the linking.
  await page.keyboard.press("Enter");
  await page.getByText("Результат ещё не подтверждён.").waitFor();
  await button(page, "Проверить привязку телефона").click();
  await page.getByLabel("Код привязки из SMS").fill(SAMPLE_CODE);
  await page.keyboard.press("Enter");
  await page.getByText("Телефон •••• 0142 привязан.").waitFor();
  await button(page, "Готово").click();

  await button(page, `Отключить ${BANK}`).click();
  await button(page, "Подтвердить отключение").click();
  // Unlinking leads to the sign-in form with no sign-out step in the test, so it ends the session
  // as well.
  await signInThroughForm(page, phone);
  await button(page, "Открыть профиль").click();
  // The test never types this name, so seeing it after a phone sign-in shows that the phone opens
  // the account first made by the work identity.
  await page.getByRole("region", { name: "Личные данные" }).getByText("Нина Белова").waitFor();
});

test("an identity that was linked in the settings opens the same account", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openAccountSettings(page);
  await button(page, "Подключить корпоративный вход").click();
  // The partner company is named explicitly because openProvider would otherwise press the bank.
  await chooseAccount(await openProvider(page, PARTNERS), WORK_ACCOUNTS.partner);
  await page.getByText("Корпоративный вход подключён.").waitFor();
  await button(page, `Отключить ${PARTNERS}`).waitFor();

  await signOut(page);
  await button(page, "Войти через компанию").click();
  await chooseAccount(await openProvider(page, PARTNERS), WORK_ACCOUNTS.partner);
  // The chat belongs to the account that was linked in the settings, so its row shows that no
  // separate account was created.
  await chatRow(page, CHATS.launch.title).waitFor();
});

test("on the desktop the provider opens in the system's browser, and its link leads back", async ({
  server,
  startDesktop,
  openPerson,
}) => {
  const app = await startDesktop();
  const { page } = await app.window();
  // A separate signed-out page plays the system's browser. It is reused for both visits.
  const systemBrowser = (await openPerson(null)).page;

  async function signOnOutside(entry: string, visit: number) {
    await button(page, entry).click();
    await panel(page).getByRole("button", { name: BANK }).click();
    // The desktop's record of opened links grows with each sign-on, so visit is an index into it:
    // 0 for the first, 1 for the confirmation. The empty string gives the poll something to
    // compare until the link appears.
    const opened = async () => (await app.controls.records()).openedLinks[visit] ?? "";
    await expect.poll(opened).toContain(server.origin);
    await systemBrowser.goto(await opened());
    await chooseAccount(systemBrowser, WORK_ACCOUNTS.pavel);
    // The link's address is read rather than followed, because it is handed to the application as
    // an argument below.
    const link = await systemBrowser.getByRole("link", { name: "Открыть Велмо" }).getAttribute("href");
    // A second start with the same profile carries the link, yet the chats are awaited in the
    // first window: the running application has to receive it.
    await startDesktop({ profileDir: app.profileDir, argv: [link ?? ""] });
    await chatRow(page, CHATS.launch.title).waitFor();
  }

  await signOnOutside("Войти через компанию", 0);
  server.expireCorporateSessions(PEOPLE.pavel.id);
  await signOnOutside("Подтвердить корпоративный вход", 1);
});
