import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { signInThroughForm } from "../harness/browser.ts";
import { chatHeading, chatRow, type DesktopWindow, test } from "../harness/desktop.ts";

const composer = ({ page }: DesktopWindow) => page.locator(".composerRichInput");

function filesHolding(folder: string, text: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && readFileSync(join(entry.parentPath, entry.name)).includes(text))
    .map(({ name }) => name);
}

test("signs in through the bridge, and a restart finds the draft and the session, which no file gives away", async ({
  server,
  startDesktop,
}) => {
  const first = await startDesktop();
  const before = await first.window();
  const called = new Set<string>();
  before.page.on(
    "request",
    (request) => void (request.url().includes("/v1/") && called.add(new URL(request.url()).origin)),
  );
  await signInThroughForm(before.page, PEOPLE.pavel.phone);
  await chatRow(before, CHATS.pavelMarina.title).click();
  await composer(before).fill("допишу завтра");
  await chatRow(before, CHATS.launch.title).click();
  await chatRow(before, CHATS.pavelMarina.title).getByText("Черновик: допишу завтра").waitFor();

  const photoWidth = () =>
    before.page
      .locator(".chatRow img")
      .first()
      .evaluate((img: HTMLImageElement) => img.naturalWidth);
  await expect.poll(photoWidth).toBeGreaterThan(0);
  const { apiBaseUrl, stored } = await before.page.evaluate(() => ({
    apiBaseUrl: velmoDesktop?.apiBaseUrl ?? "",
    stored: JSON.stringify(velmoDesktop?.readSession()),
  }));
  expect([...called]).toEqual([new URL(apiBaseUrl).origin]);
  expect(apiBaseUrl).not.toContain(server.origin);
  await first.stop();

  const { refreshToken, accessToken } = JSON.parse(stored).value;
  expect(filesHolding(first.profileDir, refreshToken)).toEqual([]);
  expect(filesHolding(first.profileDir, accessToken)).toEqual([]);

  const second = await startDesktop({ profileDir: first.profileDir });
  const after = await second.window();
  await chatRow(after, CHATS.pavelMarina.title).getByText("Черновик: допишу завтра").waitFor();

  await after.page.getByRole("button", { name: "Открыть профиль", exact: true }).click({ button: "right" });
  await after.page.getByRole("menuitem", { name: "Выйти" }).click();
  await after.page.getByRole("button", { name: "Выйти и удалить" }).click();
  await expect.poll(() => existsSync(join(first.profileDir, "auth-session.bin"))).toBe(false);
  await expect.poll(second.controls.records).toMatchObject({ badgeCount: 0, trayToolTip: "Велмо" });
});

test("two people talk from two applications on one computer", async ({ openDesktop }) => {
  const [{ main: pavel }, { main: marina }] = await Promise.all([
    openDesktop(PEOPLE.pavel),
    openDesktop(PEOPLE.marina),
  ]);
  await chatRow(pavel, PEOPLE.marina.name).click();
  await composer(pavel).fill("Слышно меня?");
  await composer(pavel).press("Enter");
  await chatRow(marina, PEOPLE.pavel.name).getByText("Слышно меня?").waitFor();
});

test("a link opens its chat at a cold start, and from a second start that brings the window back", async ({
  openDesktop,
  startDesktop,
}) => {
  const { app: earlier } = await openDesktop(PEOPLE.pavel);
  await earlier.stop();
  const { profileDir } = earlier;

  const app = await startDesktop({ profileDir, argv: [`velmo://conversation/${CHATS.duty.id}`] });
  const main = await app.window();
  await chatHeading(main, CHATS.duty.title).waitFor();

  await app.controls.closeWindow(main.id);
  const second = await startDesktop({ profileDir, argv: [`velmo://conversation/${CHATS.launch.id}`] });
  expect(await second.exited).toBe(0);
  await chatHeading(main, CHATS.launch.title).waitFor();
  expect(await app.controls.windows()).toMatchObject([{ visible: true, focused: true }]);
});

test("a killed host takes its windows along, and leaves no lock that would stop the next start", async ({
  openDesktop,
  startDesktop,
}) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  app.process().kill("SIGKILL");
  await app.exited;
  await expect.poll(() => main.page.isClosed()).toBe(true);

  const next = await startDesktop({ profileDir: app.profileDir });
  await chatRow(await next.window(), CHATS.launch.title).waitFor();
});

test("choosing a server restarts into its own profile", async ({ server, startDesktop }) => {
  const app = await startDesktop();
  const before = await app.window();
  const firstProcess = app.process();
  await before.page.evaluate(async (address) => {
    localStorage.setItem("left-behind", "yes");
    const found = await velmoDesktop?.probeServer(address);
    void velmoDesktop?.selectServer(found ?? null);
  }, server.localhostOrigin);
  await expect.poll(() => app.process() !== firstProcess).toBe(true);

  const after = await app.window();
  expect(await after.page.evaluate(() => localStorage.getItem("left-behind"))).toBeNull();
  await signInThroughForm(after.page, PEOPLE.pavel.phone);
  await expect.poll(() => server.sockets.count(PEOPLE.pavel.id)).toBe(1);
});
