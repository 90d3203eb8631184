import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { openChat, write } from "../harness/chatPage.ts";
import { clickAndLeave, test } from "../harness/desktop.ts";
import { button } from "../harness/screen.ts";

test("on the desktop a tool is connected in a window of the application, which then closes", async ({
  server,
  openDesktop,
}) => {
  Object.assign(server.settings, { answers: true, answerPace: 0 });
  const { app, main } = await openDesktop(PEOPLE.pavel);
  await openChat(main.page, CHATS.assistant.title);
  await write(main.page, "Покажи встречи");
  await button(main.page, "Подключить").click();
  const popup = await app.window(/\/tools\/authorize\//);
  await clickAndLeave(button(popup.page, "Разрешить"));
  await main.page.getByText("Нужно уточнение").waitFor();
  await expect.poll(popup.state).toBeUndefined();
});
