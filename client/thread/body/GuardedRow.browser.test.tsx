import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { message } from "../../conversations/testing/sampleRecords.ts";
import type { Message } from "../../records/message.ts";
import { mountThread } from "../testing/mountThread.tsx";

test("a row that cannot be drawn fails alone, keeps its menu, and recovers when the message changes", async () => {
  using _log = vi.spyOn(console, "error").mockImplementation(() => {});
  const broken = (number: number, fields: object) => message(number, fields as Partial<Message>);
  const sound = message(1, { body: "Целое" });
  const thread = await mountThread({
    messages: [sound, broken(2, { body: 5 }), broken(3, { forward_preview: { sender_label: {} } })],
  });
  const failures = page.getByText(/Не удалось показать сообщение/);
  await expect.element(page.getByText("Целое")).toBeVisible();
  expect(failures.elements()).toHaveLength(2);

  await failures.last().click({ button: "right" });
  await expect.element(page.getByRole("menuitem", { name: /Удалить/ }).first()).toBeVisible();

  await thread.set({ messages: [sound, message(2), message(3)] });
  expect([failures.elements().length, thread.rowCount()]).toEqual([0, 3]);
});

test("a reply's header and a quote's source come with the older page that holds them", async () => {
  const target = message(1, { body: "Сверка закончена" });
  const later = [message(2, { reply_to_message_id: target.id }), message(3, { body: "> сверка закончена\n\nДа" })];
  const thread = await mountThread({ messages: later });
  const leads = () => thread.body().querySelectorAll(`[data-citation-source="${target.id}"]`).length;
  expect(leads()).toBe(0);
  await thread.set({ messages: [target, ...later] });
  expect(leads()).toBe(2);
});
