/*
 * Follows invitations from the inviter's dialog to the newcomer's sign-in, and checks that a
 * dialog whose code fails to load does no harm to the chats. The invitation test works with two
 * pages: the link travels through the real clipboard of the first to open the second, and the
 * inviter's dialog then shows who used it.
 */
import { describe, expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { signInThroughForm } from "../harness/browser.ts";
import { test } from "../harness/fixtures.ts";

test("a dialog whose code cannot be fetched leaves the chats as they are", async ({ openPerson }) => {
  // Starting on a blank page leaves time to block the dialog's chunk before the application loads.
  const { page } = await openPerson(PEOPLE.pavel, { path: "about:blank" });
  await page.route("**/assets/InvitesDialog*", (route) => route.abort());
  await page.goto("/");
  await page.getByRole("button", { name: "Инвайты" }).click();
  await page.getByText("Не удалось открыть окно").waitFor();
  await page.getByRole("list", { name: "Список чатов" }).waitFor();
});

describe("where sign-up needs an invitation", () => {
  test.override({ serverOptions: { inviteOnly: true } });

  test("a copied link lets a newcomer in, and then shows as used", async ({ server, openPerson }) => {
    const { page } = await openPerson(PEOPLE.marina, { permissions: ["clipboard-read", "clipboard-write"] });
    const dialog = page.getByRole("dialog", { name: "Инвайты" });
    const create = dialog.getByRole("button", { name: "Создать приглашение" });
    // The number in the label drops from 5 to 4 by the end, so the refused attempt must not count.
    await page.getByRole("button", { name: "Инвайты 5" }).click();

    // Just one request is refused, with its message shown in the dialog, so the same button works
    // on the second press.
    server.faults.refuse("POST /v1/invites", { status: 409, message: "Сейчас нельзя.", times: 1 });
    await create.click();
    await dialog.getByRole("alert").getByText("Сейчас нельзя.").waitFor();
    await create.click();
    await dialog.getByRole("button", { name: "Копировать" }).click();
    // Writing to the clipboard is asynchronous, so the link is read only once the poll has seen
    // it.
    await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toContain("/?invite=");
    const link = await page.evaluate(() => navigator.clipboard.readText());
    await dialog.getByRole("button", { name: "Закрыть" }).click();

    const newcomer = await openPerson(null, { path: link });
    await signInThroughForm(newcomer.page, "+79995550077");

    await page.getByRole("button", { name: "Инвайты 4" }).click();
    // The newcomer is shown by the last four digits: +79995550077 becomes ***0077.
    await dialog.getByText("Активировал(а): ***0077").waitFor();
    expect(await dialog.getByRole("button", { name: "Копировать" }).count()).toBe(0);
  });
});
