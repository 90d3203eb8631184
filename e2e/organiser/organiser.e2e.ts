import { expect } from "vitest";
import { ORGANISER_CHAT } from "../../platform/messenger/resources/eventRuns/sampleEvent.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { bubbles, field, write } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { button, showChat } from "../harness/screen.ts";
import { showOlderChat, showPollChat } from "../polls/pollPage.ts";

test("the assistant opens the page, and an event goes from notes to answers", async ({ server, openPerson }) => {
  Object.assign(server.settings, { answers: true, answerPace: 0.05 });
  const { page } = await openPerson(PEOPLE.pavel);
  const pane = page.getByRole("region", { name: "Организатор мероприятия" });
  const stat = (label: string) => expect.poll(() => pane.locator(`dt:text-is("${label}") + dd`).innerText());
  await showOlderChat(page, ORGANISER_CHAT.title);
  await field(page).click();
  await write(page, "Нужна встреча команды");

  await button(page, "Собрать").click();
  await pane.getByText("Исправьте ошибки workflow: 2").waitFor();
  const guests = page.getByLabel("Список участников для импорта");
  await guests.fill("first_name,phone\nИван,+79990000001");
  await page.getByLabel("Заметки", { exact: true }).fill("Место: кухня");
  // A look elsewhere closes nothing for good.
  for (const place of ["Звонки", "Чаты"]) await page.locator(".railItem", { hasText: place }).click();
  await showChat(page, CHATS.pavelMarina.title);
  await showChat(page, ORGANISER_CHAT.title);
  await field(page).click();
  await write(page, "Продолжим");
  await pane.getByText("Изменения не сохранены").waitFor();
  await page.getByLabel("Что изменить в заметках").fill("Название: Чаепитие\nДата: завтра");
  await button(page, "Применить").click();
  await pane.getByText("Workflow не собран.").waitFor();
  await button(page, "Собрать").click();
  await pane.getByText("Чаепитие · завтра").waitFor();

  const buffer = Buffer.from(`first_name\tphone\nАнна\t${PEOPLE.anna.phone}`);
  await pane.locator("input[type=file]").setInputFiles({ name: "гости.tsv", mimeType: "text/plain", buffer });
  await button(page, "Загрузить файл").click();
  await button(page, "Импорт текста").click();
  await expect.poll(() => guests.inputValue()).toBe("");
  await pane.getByText("Разберите нераспознанных участников: 1").waitFor();
  expect(await button(page, "Запустить").isDisabled()).toBe(true);
  await button(page, "Ко мне").click();
  await button(page, "Запустить").click();
  await pane.getByText("пойдёт · Велмо").waitFor();
  await stat("Пойдут").toBe("1");

  await button(page, "Пауза").click();
  await button(page, "Продолжить").waitFor();
  await button(page, "QR").first().click();
  await pane.locator(".organiserQr code").waitFor();
  await button(page, "Отметить").first().click();
  await stat("Посетили").toBe("1");
  const [saved] = await Promise.all([page.waitForEvent("download"), button(page, "Экспорт").click()]);
  expect(saved.suggestedFilename()).toMatch(/^event-run-[\da-f-]{36}\.json$/);

  await button(page, "Назад к чату").click();
  await bubbles(page, "приглашаем вас").waitFor();
  await field(page).click();
  await write(page, "Спасибо");
  await bubbles(page, "Опишите мероприятие").nth(1).waitFor();
  await write(page, "Да");
  await bubbles(page, "Записал вас").waitFor();
  expect(await pane.count(), "a page that was closed stays closed").toBe(0);
  await button(page, "Открыть организатор мероприятия").click();
  await stat("Посетили").toBe("1");
});

test("a group's event opens from the header, is cancelled, and is deleted only after a question", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  const remove = page.getByRole("region", { name: "Прогресс" }).getByRole("button", { name: "Удалить" });
  const answer = (name: string) => page.getByRole("alertdialog").getByRole("button", { name }).click();
  await showPollChat(page);
  await button(page, "Открыть организатор мероприятия").click();
  await button(page, "Отменить").click();
  await page.getByText("отменено", { exact: true }).waitFor();
  await remove.click();
  await answer("Отмена");
  await remove.click();
  expect(server.requests("DELETE /v1/event-runs/:run")).toEqual([]);
  await answer("Удалить");
  await page.getByText("Пока нет статистики.").waitFor();
  await button(page, "Создать новое").click();
  await page.getByText("Загрузите участников").waitFor();
});
