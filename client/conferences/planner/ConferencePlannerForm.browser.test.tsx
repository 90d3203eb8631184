import { beforeEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import type { Entry } from "../../calls/state/interruption.ts";
import { stubServer } from "../../core/testing/stubServer.ts";
import { createStatusHandlers } from "../../frame/status/statusHandlers.ts";
import type { Conference } from "../../records/conference.ts";
import type { PlanningCapabilities } from "../../records/conferencePlan.ts";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { storeContact } from "../../session/contacts/contactBook.ts";
import { holdSession } from "../../session/lifecycle/heldSession.ts";
import { createSessionHandlers } from "../../session/sessionHandlers.ts";
import { ANNA, createScriptedServer } from "../../session/testing/scriptedServer.ts";
import { ConferencePlannerForm } from "./ConferencePlannerForm.tsx";
import type { PlannerSetup } from "./PlannerSetup.ts";
import "../../look/base.css";

const ALL: PlanningCapabilities = {
  enabled: true,
  immediate_enabled: true,
  schedule_version: 1,
  recurrence_enabled: true,
  auto_start_enabled: true,
  email_enabled: true,
  max_invitees: 2,
};
const button = (name: string) => page.getByRole("button", { name, exact: true });
const invitee = page.getByRole("textbox", { name: "Имя, телефон или email" });
const title = page.getByLabelText("Название");

beforeEach(() => {
  sessionStorage.clear();
});

async function open(setup: Partial<PlannerSetup> = {}) {
  const app = createAppRuntime([{ handlers: { session: createSessionHandlers, status: createStatusHandlers } }]);
  holdSession(app, createScriptedServer().session(ANNA));
  const server = stubServer();
  const onSaved = vi.fn<(conference: Conference, entry: Entry) => void>();
  const form = (
    <AppContext value={app}>
      <ConferencePlannerForm
        setup={{ capabilities: ALL, spaces: [{ id: "bank", title: "Банк" }], chats: [], ...setup }}
        organizer="Анна"
        onSaved={onSaved}
        onCancel={() => {}}
      />
    </AppContext>
  );
  return { app, server, onSaved, form, ...(await render(form)) };
}

test("a plan whose answer was lost can only be sent again, and exactly as it was", async () => {
  const { server, onSaved } = await open();
  await title.fill("Планёрка");
  await page.getByRole("switch", { name: "Защитить вход паролем" }).click();
  await page.getByLabelText("Пароль", { exact: true }).fill("север");
  await button("Создать конференцию").click();
  const lost = await server.next();
  lost.fail(new TypeError("Failed to fetch"));
  await expect.element(title).toBeDisabled();
  await expect.element(button("Отмена")).toBeDisabled();

  await button("Повторить сохранение").click();
  const again = await server.next();
  expect(again.init.body).toBe(lost.init.body);
  again.answer({ code: "conference_plan_conflict" }, { status: 409 });
  await title.fill("Летучка");
  await button("Создать конференцию").click();
  const kept = await server.next();
  kept.answer({ code: "conference_plan_invalid" }, { status: 422 });
  await expect.element(page.getByRole("alert")).toHaveTextContent("Проверьте дату, часовой пояс и список участников.");
  await button("Создать конференцию").click();
  const fresh = await server.next();
  const [first, second, third] = [lost, kept, fresh].map(
    ({ init }) => JSON.parse(String(init.body)).planning.idempotency_key,
  );
  expect([second === first, third === first]).toEqual([true, false]);
  fresh.answer({ conference: { id: "c", status: "planned" } });
  await vi.waitFor(
    () => expect(onSaved).toHaveBeenCalledWith({ id: "c", status: "planned" }, expect.anything()),
    10_000,
  );
});

test("without a plan nothing would stop a second conference, so there is no second try", async () => {
  const { server } = await open({ capabilities: { enabled: false } });
  await title.fill("Планёрка");
  await button("Создать конференцию").click();
  (await server.next()).answer("", { status: 502 });
  await expect.element(button("Создание не подтверждено")).toBeDisabled();
  await expect.element(button("Отмена")).toBeEnabled();
});

test("people are found by name and addresses taken from a pasted list, up to the limit", async () => {
  const { app, server, container } = await open();
  storeContact(app, "Майя", { contact_user_id: "Майя", display_name: "Мама" });
  container.style = "height: 300px; overflow: auto";
  await title.fill("Планёрка");
  await invitee.fill("Ма");
  // The field is the last thing in sight.
  invitee.element().scrollIntoView({ block: "end", behavior: "instant" });
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText(/^Выберите пользователя из результатов/)).toBeInViewport({ ratio: 0.9 });
  (await server.next()).answer({ users: [{ user_id: "Марина", display_name: "Марина" }] });
  await expect.element(page.getByRole("button", { name: /Марина/ })).toBeInViewport({ ratio: 0.9 });
  // The server doesn't know what the user calls her.
  await expect.element(page.getByRole("button", { name: /Мама/ })).toBeVisible();
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await expect.element(invitee).toHaveFocus();

  const clipboardData = new DataTransfer();
  clipboardData.setData("text", "a@b.example\r\nc@d.example");
  invitee.element().dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  await expect.element(invitee).toHaveValue("a@b.example c@d.example");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("Можно пригласить до 2 участников.")).toBeVisible();
  await invitee.fill("A@b.example");
  await button("Создать и пригласить").click();
  const { planning } = JSON.parse(String((await server.next()).init.body));
  expect(planning).toMatchObject({ start_immediately: true, user_ids: ["Марина"], emails: ["a@b.example"] });
});

test("Enter invites the next person of the same name, and nobody is lost by it", async () => {
  const { server } = await open();
  const users = [1, 2].map((number) => ({ user_id: `anna-${number}`, display_name: `Анна ${number}` }));
  for (const { display_name } of users) {
    await invitee.fill("Анна");
    (await server.next()).answer({ users });
    await expect.element(page.getByRole("button", { name: /Анна 2/ }).first()).toBeVisible();
    await userEvent.keyboard("{Enter}");
    await expect.element(button(`Удалить ${display_name}`)).toBeVisible();
  }
  await expect.element(button("Удалить Анна 1")).toBeVisible();
});

test("whoever does not manage the chat starts its meeting at once", async () => {
  const { server } = await open({ chat: { id: "chat", title: "Смена", spaceId: "bank", canManageSettings: false } });
  await expect.element(page.getByRole("radio", { name: "Запланировать" })).toBeDisabled();
  await title.fill("Летучка");
  await button("Начать конференцию").click();
  expect((await server.next()).url).toMatch(/conversations\/chat\/conference\/start$/);
});

test("a series cannot lose its first day, and a time that comes twice is chosen", async () => {
  await open({ draft: { startsLater: true, title: "Планёрка" } });
  await page.getByLabelText("Часовой пояс").fill("Europe/Berlin");
  await page.getByLabelText("Дата").fill("2032-10-31");
  await page.getByLabelText("Время").fill("02:30");
  const twice = page.getByLabelText("Это время встречается дважды");
  await twice.selectOptions("Второе — 01:30 UTC");
  await page.getByLabelText("Время").fill("02:45");
  await expect.element(twice).toHaveValue("0");
  await page.getByLabelText("Повторение").selectOptions("Каждый день");
  await page.getByLabelText("Завершение").selectOptions("До даты включительно");
  await page.getByLabelText("Повторение").selectOptions("По дням недели");
  await expect.element(page.getByLabelText("Завершение")).toHaveValue("never");
  await page.getByLabelText("Дата").fill("2032-11-01");
  await expect.element(button("Пн")).toHaveAttribute("aria-pressed", "true");
  await page.getByLabelText("Дата").fill("2032-10-31");
  await page.getByLabelText("Завершение").selectOptions("До даты включительно");
  await button("Вс").click();
  const lastDay = page.getByLabelText("Последняя дата");
  // As it is while one types 31 March over 28 February.
  await lastDay.fill("");
  await expect.element(lastDay).toHaveValue("");
  await button("Создать конференцию").click();
  await expect.element(page.getByText("Первая встреча должна приходиться на выбранный день недели.")).toBeVisible();
  await page.getByLabelText("Дата").fill("2032-03-28");
  await expect.element(button("Создать конференцию")).toBeDisabled();
});

test("a plan waits whole for whoever looks elsewhere or reloads the page, but not its password, until it is cancelled", async () => {
  const first = await open();
  await title.fill("Планёрка");
  await page.getByRole("radio", { name: "Запланировать" }).click();
  await page.getByLabelText("Время").fill("10:05");
  await invitee.fill("guest@veter.example");
  await userEvent.keyboard("{Enter}");
  await invitee.fill("Лар");
  await page.getByRole("switch", { name: "Защитить вход паролем" }).click();
  await page.getByLabelText("Пароль", { exact: true }).fill("север");
  await first.unmount();

  // A partner has let them into another space meanwhile.
  const spaces = [
    { id: "partner", title: "Партнёр" },
    { id: "bank", title: "Банк" },
  ];
  const reopened = await open({ spaces });
  await expect.element(title).toHaveValue("Планёрка");
  await expect.element(page.getByLabelText("Пространство")).toHaveValue("bank");
  await expect.element(page.getByLabelText("Время")).toHaveValue("10:05");
  await expect.element(page.getByLabelText("Пароль", { exact: true })).toHaveValue("");
  await expect.element(invitee).toHaveValue("Лар");
  await expect.element(page.getByText("guest@veter.example")).toBeVisible();
  await button("Отмена").click();
  await reopened.unmount();
  await open();
  await expect.element(title).toHaveValue("");
});

test("a plan for a chat that is closed to its author by now can be made without it", async () => {
  const chat = page.getByLabelText("Чат", { exact: true });
  const { unmount } = await open({ chats: [{ id: "chat", title: "Смена", spaceId: "bank" }] });
  await title.fill("Планёрка");
  await chat.selectOptions("Смена");
  await unmount();
  const { server } = await open();
  await chat.selectOptions("Отдельная конференция");
  await button("Создать конференцию").click();
  expect(JSON.parse(String((await server.next()).init.body))).not.toHaveProperty("chat_conversation_id");
});

test("a change that was begun before a colleague's is never saved over it", async () => {
  const meeting = (revision: number) => ({
    edited: {
      ...{ id: "c", status: "planned", title: "Планёрка", planned_start_at: "2032-03-28T09:00:00Z" },
      planning: { revision, time_zone: "Europe/Moscow" },
    } as Conference,
  });
  const first = await open(meeting(1));
  await title.fill("Летучка");
  await first.unmount();
  const { server } = await open(meeting(2));
  await expect.element(title).toHaveValue("Летучка");
  await button("Сохранить и уведомить").click();
  expect(JSON.parse(String((await server.next()).init.body)).planning.revision).toBe(1);
});

test("an error goes with the next try, and with the next change", async () => {
  await open({ draft: { startsLater: true, title: "Планёрка" } });
  const wrongFields = page.getByText(/^Заполните название, проверьте/);
  const minutes = page.getByLabelText("Длительность, мин");
  await minutes.fill("0");
  await button("Создать конференцию").click();
  await expect.element(wrongFields).toBeVisible();
  await minutes.fill("30");
  await expect.element(wrongFields).not.toBeInTheDocument();
});
