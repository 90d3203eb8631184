import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { message } from "../../conversations/testing/sampleRecords.ts";
import type { DeliveryStatus, MessagePart } from "../../records/message.ts";
import { mountThread } from "../testing/mountThread.tsx";

const button = (name: string) => page.getByRole("button", { name });
const answer = (delivery_status: DeliveryStatus, ...parts: MessagePart[]) => ({
  messages: [message(1, { sender_is_virtual: true, delivery_status, parts })],
});

test("work in progress stands open and opens again with every step; finished work stays as the reader left it", async () => {
  const step: MessagePart = { type: "research_progress", text: "Ищу", data: { run_id: "r", status: "partial" } };
  const thought: MessagePart = { type: "thinking", text: "Думаю" };
  const thread = await mountThread(answer("pending", step, thought));
  await button("Выполняет").click();
  await button("Размышляет").click();
  expect(thread.frame.textContent).not.toMatch(/Ищу|Думаю/);

  await thread.set(answer("pending", step, step, thought));
  expect(thread.frame.textContent).toMatch(/ИщуИщуОтменить исследование.*Думаю/);
  await button("Выполняет").click();
  await thread.set(answer("sent", step, step, step, thought));
  expect(thread.frame.textContent).toContain("Ход работыПовторить из сохранённого запускаРазмышленияДумаю");
});
