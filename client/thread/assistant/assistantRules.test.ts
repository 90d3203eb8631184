import { expect, test } from "vitest";
import { message } from "../../conversations/testing/sampleRecords.ts";
import type { MessagePart } from "../../records/message.ts";
import {
  actionableToolCards,
  assistantStatusLines,
  canSkipToolAuth,
  lastOwnResendableMessage,
  withSkippedConnector,
} from "./assistantRules.ts";

const cards = (...all: Record<string, unknown>[]) =>
  actionableToolCards(all.map((data) => ({ type: "tool_card", data: { kind: "auth_required", ...data } })));

test("a step names what it has found, and a hidden or empty one gives no line", () => {
  expect(
    assistantStatusLines([
      { type: "research_progress", text: " Ищу ", data: { source_count: 3, evidence_count: "5" } },
      { type: "status", text: "Тайно", data: { visible: false } },
      { type: "status", text: " " },
      { type: "research_progress", text: "Читаю", data: { source_count: 0, evidence_count: 5 } },
    ]),
  ).toEqual(["Ищу · 3 источн.", "Читаю · 5 фактов"]);
});

test("a card keeps only a web address, and can be skipped when it says so or serves a research", () => {
  const addresses = ["https://crm.example/in", "javascript:alert(1)", "data:text/html,x", "/settings", 7];
  expect(cards(...addresses.map((auth_url) => ({ auth_url })), { kind: "chart" }).map((card) => card.auth_url)).toEqual(
    ["https://crm.example/in", "", "", "", ""],
  );
  const skippable = cards(
    { allow_skip: true },
    { provider: " HeadHunter ", message: "Нужно для Deep Research" },
    { provider: "bitrix24", message: "Для глубокого исследования" },
    { provider: "bitrix24", message: "Для исследования" },
    { provider: "calendar", message: "deep research" },
  );
  expect(skippable.map(canSkipToolAuth)).toEqual([true, true, true, false, false]);
});

test("the last own request goes again with one more connector skipped and its other options kept", () => {
  const data = { research_budget: "large", research_skip_connectors: [" Bitrix24", "", "headhunter"] };
  const parts: MessagePart[] = [{ type: "text" }, { type: "agent_options", data }];
  const history = [message(1, { sender_id: "me", body: "Изучи", parts }), message(2, { sender_id: "me", body: " " })];
  const request = lastOwnResendableMessage([...history, message(3, { sender_id: "anna" })], "me");
  const options = { research_mode: "deep", research_profile: "company_sales_osint", research_budget: "large" };
  expect(request && withSkippedConnector(request, "HeadHunter")).toEqual({
    body: "Изучи",
    parts: [{ type: "agent_options", data: { ...options, research_skip_connectors: ["bitrix24", "headhunter"] } }],
  });
});
