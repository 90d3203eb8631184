import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, vi } from "vitest";
import type { SpaceFolder } from "../../client/records/folder.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import { buildClient } from "../../scripts/buildClient.ts";
import { test as flow } from "../harness/fixtures.ts";
import { button, item, showRetailFolder } from "./folderPages.ts";

/** The usual build has no such tab. */
const test = flow.extend({
  // oxlint-disable-next-line no-empty-pattern -- the runner reads a fixture's needs from this pattern
  serverOptions: async ({}, provide) => {
    const clientDir = await mkdtemp(join(tmpdir(), "velmo-client-"));
    vi.stubEnv("VITE_ENABLE_SPACE_FOLDERS_TAB", "true");
    try {
      await provide({ clientDir: await buildClient(clientDir) });
    } finally {
      vi.unstubAllEnvs();
      await rm(clientDir, { recursive: true, force: true });
    }
  },
});

test("the tab manages folders that its user doesn't see, and a colleague's change wipes no form", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showRetailFolder(page);
  await page.locator(".sidebarPlace").click();
  await page.getByRole("tab", { name: /^Папки/ }).click();
  await button(page, "Создать папку").click();
  await page.getByLabel("Название").fill("Комитет");
  await page.getByLabel("Видимость").selectOption("Строгий список");
  await page.getByRole("checkbox", { name: PEOPLE.anna.name }).check();
  await button(page, "Создать папку").click();
  const list = page.getByRole("list", { name: "Папки пространства" });
  await list.getByText("Строгий список: 1 · 0 чатов").waitFor();
  await page.getByRole("tab", { name: /^Папки\s*2$/ }).waitFor();

  await button(page, "Действия папки Комитет").click();
  await item(page, "Редактировать").click();
  await page.getByLabel("Название").fill("Кредитный комитет");
  await server.request<SpaceFolder>(PEOPLE.marina.id, `POST /v1/spaces/${BANK_SPACE_ID}/folders`, { title: "Карты" });
  await page.locator(".railSpaceFolder", { hasText: "Карты" }).waitFor();
  await button(page, "Сохранить").click();

  await button(page, "Действия папки Кредитный комитет").click();
  await item(page, "Удалить").click();
  await expect.poll(() => list.locator("strong").allTextContents()).toEqual(["Розница", "Карты"]);
});
