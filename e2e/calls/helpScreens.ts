/*
 * Prepares and reaches the call help screen. The call that marina starts and leaves unanswered
 * gives pavel a past call, and the page then opens the help, picks a complaint and runs the
 * connection check until its relay row appears.
 */
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen } from "../harness/screen.ts";

const { pavel, marina } = PEOPLE;

export const helpScreens: readonly MainScreen[] = [
  {
    name: "call-help",
    person: pavel,
    async prepare(server) {
      await server.calls.start(marina.id, pavel.id, "audio");
      await server.calls.leave(marina.id);
    },
    async reach(page) {
      await page.getByRole("tab", { name: "Звонки" }).click();
      await button(page, "Помощь со звонками").click();
      await page.getByLabel("Что произошло?").selectOption("Звук прерывался");
      await button(page, "Проверить соединение сейчас").click();
      await page.getByText("Защищённый ретранслятор").waitFor();
    },
  },
];
