import { readFile } from "node:fs/promises";
import type { Page } from "playwright";
import {
  BRANCHES_GROUP,
  DIGEST_CHANNEL,
  SAMPLE_THREADS,
} from "../../platform/messenger/resources/discussions/sampleDiscussions.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, row, showChat, type MainScreen } from "../harness/screen.ts";

const PICTURE = new URL("../../platform/messenger/resources/attachments/samples/altai-dawn.webp", import.meta.url);
const postCard = (page: Page) => page.getByRole("complementary", { name: "Исходная публикация" });

export const screens: readonly MainScreen[] = [
  {
    name: "channel-posts",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, DIGEST_CHANNEL.title);
      await button(page, /^Просмотры/)
        .last()
        .click();
      await page.getByText("Марина Ларина", { exact: true }).last().waitFor();
    },
  },
  {
    name: "channel-comments",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, DIGEST_CHANNEL.title);
      await button(page, "Комментарии · 4").click();
      await postCard(page).waitFor();
    },
  },
  {
    name: "channel-picture",
    person: PEOPLE.olga,
    async prepare(server) {
      const form = new FormData();
      form.set("body", "Так будет выглядеть карта «Север»");
      form.set("attachments", new File([await readFile(PICTURE)], "Рассвет.webp", { type: "image/webp" }));
      const headers = { Authorization: `Bearer ${server.mintSession(PEOPLE.pavel.id).accessToken}` };
      const address = `${server.origin}/api/v1/conversations/${DIGEST_CHANNEL.id}/messages`;
      await fetch(address, { method: "POST", headers, body: form });
    },
    async reach(page) {
      await row(page, DIGEST_CHANNEL.title).click();
      await page.locator(".bubble-media").getByRole("button", { name: "Комментировать" }).waitFor();
    },
  },
  {
    name: "thread-group",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, BRANCHES_GROUP.title);
      await button(page, "Комментарии · 4").waitFor();
    },
  },
  {
    name: "thread-rename",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, SAMPLE_THREADS.signboard);
      await postCard(page).waitFor();
      await button(page, "Действия чата").click();
      await page.getByRole("menuitem", { name: "Изменить название ветки" }).click();
      await page.getByRole("textbox", { name: "Название ветки" }).waitFor();
    },
  },
];
