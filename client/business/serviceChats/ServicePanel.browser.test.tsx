/*
 * Renders the service panel in a real browser and drives it as an operator would, with tickets put
 * straight into the request slice. The runtime starts without features and gets a stub handler, so
 * no server takes part and the slices are the sole source of what the panel shows. It is one long
 * test whose steps build on each other: the pager's place, the open form and the hidden flag carry
 * over from one step to the next, so their order matters.
 */
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { spaceList } from "../../conversations/list/conversationList.ts";
import { serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { chat } from "../../conversations/testing/sampleRecords.ts";
import "../../look/base.css";
import type { ClientServiceRequest } from "../../records/clientService.ts";
import type { ServiceState } from "../../records/conversation.ts";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime, type Handlers } from "../../runtime/runtime.ts";
import { ServicePanel } from "./ServicePanel.tsx";
import { serviceRequests, storeRequests } from "./serviceState.ts";

const button = (name: string) => page.getByRole("button", { name });
const ticket = (id: string, fields: Partial<ClientServiceRequest> = {}) => ({
  id,
  title: id,
  status: "open",
  ...fields,
});

test("the panel follows its tickets, and begins anew in another queue", async () => {
  const handlers = { serviceChats: { handleResolveServiceChat: vi.fn() } };
  const app = { ...createAppRuntime([]), do: handlers as unknown as Handlers };
  app.slice(spaceList).set({ spaces: [{ id: "bank", title: "Банк" }] });
  // At 121 characters the title is one over the card's limit of 120, which brings out the button
  // that expands it.
  const long = ticket("long", { title: "я".repeat(121), priority: "urgent", category: "Карты" });
  const change = (requests: ClientServiceRequest[]) => storeRequests(app, "chat", () => requests);
  const panel = (queue: string, status: ServiceState["status"] = "open") => {
    const service_state: ServiceState = {
      status,
      space_id: "bank",
      queue_folder_id: queue,
      queue_title: queue,
    };
    return (
      <AppContext value={app}>
        <ServicePanel chat={chat({ service_state })} />
      </AppContext>
    );
  };
  // "b" is resolved and drops out, so the pager counts two tickets, "a" and "long".
  change([ticket("a"), ticket("b", { status: "resolved" }), long]);
  const { rerender } = await render(panel("one"));
  await expect.element(page.getByText("one", { exact: true })).toBeVisible();
  await button("Следующий тикет").click();
  await expect.element(page.getByText("Тикет 2 из 2")).toBeVisible();
  await expect.element(page.getByText("Срочный · Карты")).toBeVisible();
  // Equal widths mean that nothing overflows sideways.
  const { scrollWidth, clientWidth } = page.getByRole("region").element();
  expect(scrollWidth, "its buttons stay in sight").toBe(clientWidth);
  await button("Развернуть").click();
  await expect.element(button("Свернуть")).toBeVisible();

  // Needs the exact name, since "Создать тикет" and the pager's buttons contain the same word.
  await page.getByRole("button", { name: "Тикет", exact: true }).click();
  await page.getByLabelText("Номер тикета").fill("BANK-4");
  // "long" moves from index 1 to 2. Its open form holds the pager on it, so the typed number
  // survives.
  change([ticket("new"), ticket("a"), long]);
  await expect.element(page.getByText("Тикет 3 из 3")).toBeVisible();
  await expect.element(page.getByLabelText("Номер тикета")).toHaveValue("BANK-4");
  await button("Предыдущий тикет").click();
  await expect.element(page.getByText("Тикет 2 из 3")).toBeVisible();
  await button("Следующий тикет").click();

  // One active ticket is left while the pager stands at index 2, so it has to fall back to the
  // first.
  change([ticket("a"), { ...long, status: "resolved" }]);
  await expect.element(page.getByText("Тикет 1 из 1")).toBeVisible();
  await expect.element(button("Завершить")).toBeDisabled();
  change([]);
  await button("Завершить").click();
  expect(handlers.serviceChats.handleResolveServiceChat).toHaveBeenCalledOnce();

  await button("Скрыть панель обращений").click();
  await expect.element(button("Завершить")).not.toBeInTheDocument();
  // Another queue id changes the panel's key. The old panel unmounts, and its cleanup clears the
  // hidden flag.
  await rerender(panel("two"));
  await expect.element(button("Завершить")).toBeVisible();
  expect(app.slice(serviceRequests).get().isPanelHidden).toBe(false);

  // Without an archive, no list holds it.
  const note = page.getByText("Активных запросов нет.").element();
  await rerender(panel("two", "resolved"));
  await expect.element(page.getByText(/Найти его можно поиском/)).toBeVisible();
  expect(note.isConnected, "a panel that shrinks in between would pull the thread off its end").toBe(true);
  app.slice(serviceQueues).set({ archives: new Map([["two", "archive"]]) });
  await expect.element(page.getByText(/находится в архиве/)).toBeVisible();
});
