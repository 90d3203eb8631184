import type { Page } from "playwright";
import { createControlBarHtml } from "../../host/control/bar/controlBarPage.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { pressInCall } from "../conferences/meetingPage.ts";
import { openPerson } from "../harness/browser.ts";
import { button, type MainScreen, showChat } from "../harness/screen.ts";
import { makeControllable } from "./controllablePage.ts";

const { pavel, marina } = PEOPLE;
const servers = new Map<string, MessengerServer>();

const shared = {
  person: pavel,
  // The button under "Камера" is named after what it does to the video.
  waivedRule: "label-content-name-mismatch",
  prepare: async (server: MessengerServer) => servers.set(server.origin, server),
};

/** Павел calls his group, and Марина comes. One of them shows their screen. */
async function meet(page: Page, sharer: "he" | "she"): Promise<Page> {
  const [browser, server] = [page.context().browser(), servers.get(new URL(page.url()).origin)];
  if (!browser || !server) throw new Error("There is nobody to meet");
  await showChat(page, CHATS.launch.title);
  // Before the call: it finds its media server by whether there is a host.
  if (sharer === "he") await makeControllable(page);
  await button(page, "Начать конференцию").click();
  await page.getByText(/^\d в звонке$/).waitFor({ state: "attached" });
  const { page: hers, context } = await openPerson(browser, server, marina, { viewport: { width: 1440, height: 900 } });
  const leave = () => void context.close();
  page.once("domcontentloaded", leave).once("close", leave);
  const entry = hers.getByRole("alert").getByRole("button", { name: "Войти" });
  await entry.waitFor();
  if (sharer === "she") await makeControllable(hers);
  await entry.click();

  const sharing = sharer === "he" ? page : hers;
  // Until the room is connected, nothing can be shared.
  await sharing.getByText("2 в звонке", { exact: true }).waitFor({ state: "attached" });
  await sharing.locator(".callTitle .spinner").waitFor({ state: "detached" });
  await pressMaybeInMenu(sharing, "Показ экрана");
  await page.locator(".shareFrame > video").waitFor();
  return hers;
}

/** In a narrow call it stands in the menu of the rest. */
async function pressMaybeInMenu(page: Page, name: string, group?: string) {
  await page.locator(".callStage").hover();
  const isNarrow = (page.viewportSize()?.width ?? 0) < 1200;
  if (isNarrow) await pressInCall(page, "Ещё");
  if (isNarrow && group) await page.getByText(group, { exact: true }).click();
  await button(page, name).click();
}

export const screens: readonly MainScreen[] = [
  {
    ...shared,
    name: "remote-control",
    async reach(page) {
      await meet(page, "she");
      await pressMaybeInMenu(page, "Запросить управление", "Вид комнаты");
      await page.getByRole("textbox", { name: "Управление удалённым экраном" }).click();
      await page.getByText("Управление активно").waitFor();
    },
  },
  {
    ...shared,
    name: "remote-control-hosting",
    async reach(page) {
      const hers = await meet(page, "he");
      await button(hers, "Запросить управление").click();
      await page.getByText("Участник управляет вашим компьютером").waitFor();
    },
  },
  {
    name: "remote-control-bar",
    person: null,
    // Any document that is not the messenger.
    path: "/.well-known/none",
    reach: showControlBar,
  },
];

/** In a frame of its window's size. Whoever looks at the screens tells the theme by an attribute. */
async function showControlBar(page: Page): Promise<void> {
  await page.setContent('<html lang="ru"><title>Удалённое управление</title><iframe width="520" height="104">');
  await page.evaluate((html) => {
    Object.assign(document.querySelector("iframe") ?? {}, { srcdoc: html, title: document.title });
    for (const theme of ["light", "dark"]) {
      const isTheme = matchMedia(`(prefers-color-scheme: ${theme})`);
      const follow = () => void (isTheme.matches && (document.documentElement.dataset.theme = theme));
      isTheme.addEventListener("change", follow);
      follow();
    }
  }, createControlBarHtml("Константин Константинопольский-Преображенский"));
}
