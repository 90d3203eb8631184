import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { mergeStreamMessages } from "../../conversations/events/streamMessages.ts";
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

test("a finished answer stays in the row in which it was written, and no line moves under the reader", async () => {
  const parts: MessagePart[] = [
    { type: "thinking", text: "Думаю" },
    { type: "text", text: "Ответ" },
  ];
  const final = message(1, { sender_is_virtual: true, parts, body: "Ответ" });
  const { conversation_id, created_at, sender_id: sender_user_id } = final;
  const record = { conversation_id, created_at, sender_user_id, final_message_id: final.id };
  const stream = { ...record, stream_id: "s", state: "streaming", parts };
  const thread = await mountThread({ messages: mergeStreamMessages([stream], []) });
  await page.getByText("Думаю").findElement();
  const line = page.getByText("Ответ", { exact: true }).element();
  const { top } = line.getBoundingClientRect();
  await thread.set({ messages: mergeStreamMessages([stream], [final]) });
  await button("Размышления").findElement();
  expect([line.isConnected, line.getBoundingClientRect().top]).toEqual([true, top]);
});
