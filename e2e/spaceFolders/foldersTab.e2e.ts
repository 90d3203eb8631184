import { expect } from "vitest";
import type { SpaceFolder } from "../../client/records/folder.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import { builtWith } from "../harness/builtWith.ts";
import { chooseFromMenu } from "../spaces/spacePages.ts";
import { button, showRetailFolder } from "./folderPages.ts";

/** The usual build has no such tab. */
const test = builtWith({ VITE_ENABLE_SPACE_FOLDERS_TAB: "true" });

test("the tab manages folders that its user doesn't see, and a colleague's change wipes no form", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showRetailFolder(page);
  await page.locator(".sidebarPlace").click();
  await page.getByRole("tab", { name: /^Папки/ }).click();
  await button(page, "Создать папку").click();
  await page.getByLabel("Название").fill("Комиссия");
  const lost = server.faults.drop("POST /v1/spaces/:id/folders");
  await button(page, "Создать папку").click();
  await page.getByText("Результат создания ещё не подтверждён.").waitFor();
  await button(page, "Отмена").click();
  lost.remove();
  await button(page, "Создать папку").click();
  await page.getByLabel("Название").fill("Комитет");
  await page.getByLabel("Видимость").selectOption("Строгий список");
  await page.getByRole("checkbox", { name: PEOPLE.anna.name }).check();
  await button(page, "Создать папку").click();
  const list = page.getByRole("list", { name: "Папки пространства" });
  await list.getByText("Строгий список: 2 · 0 чатов").waitFor();
  const tab = page.getByRole("tab", { name: /^Папки/ });
  await expect.poll(async () => tab.textContent()).toBe(`Папки${await list.getByRole("listitem").count()}`);

  await chooseFromMenu(page, "Действия папки Комитет", "Редактировать");
  await page.getByLabel("Название").fill("Кредитный комитет");
  await server.request<SpaceFolder>(PEOPLE.marina.id, `POST /v1/spaces/${BANK_SPACE_ID}/folders`, { title: "Карты" });
  await page.locator(".railSpaceFolder", { hasText: "Карты" }).waitFor();
  await button(page, "Сохранить").click();

  await chooseFromMenu(page, "Действия папки Кредитный комитет", "Удалить");
  await list.getByText("Кредитный комитет").waitFor({ state: "detached" });
  expect(await list.locator("strong").allTextContents()).toEqual(expect.arrayContaining(["Розница", "Карты"]));
});
