import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, vi } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { TOOL_AUTH_WINDOW_NAME } from "../../shared/desktop/bridge.ts";
import { chatRow, type DesktopWindow, MINI_WINDOW, test } from "../harness/desktop.ts";

/** Somebody else's site: "/go?to=…" redirects, every other path is an empty page. */
async function startForeignSite() {
  const visited: string[] = [];
  const site = createServer(({ url = "" }, reply) => {
    visited.push(url);
    const to = new URL(url, "http://site").searchParams.get("to");
    reply.writeHead(to ? 302 : 200, to ? { location: to } : { "content-type": "text/html" }).end("<p>Чужой сайт");
  });
  await once(site.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void site.close());
  return { origin: `http://127.0.0.1:${(site.address() as AddressInfo).port}`, visited };
}

function opens({ page }: DesktopWindow, url: string, name = ""): Promise<boolean> {
  return page.evaluate(([address, target]) => open(address, target) !== null, [url, name]);
}

test("the window never leaves the client: web, mail and phone links open outside, others not at all", async ({
  server,
  openDesktop,
}) => {
  const site = await startForeignSite();
  const { app, main } = await openDesktop(PEOPLE.pavel);
  const { page } = main;
  const openedLinks = async () => (await app.controls.records()).openedLinks;
  server.post(PEOPLE.marina.id, CHATS.launch.id, `Смотри [макет](${site.origin}/design)`);
  await chatRow(main, CHATS.launch.title).click();
  await page.getByRole("link", { name: "макет", exact: true }).click();
  const expected = [`${site.origin}/design`];
  await expect.poll(openedLinks).toEqual(expected);

  const attempts: [url: string, opensOutside: boolean][] = [
    ["about:blank", false],
    ["ms-msdt:/id", false],
    ["mailto:anna@example.org", true],
    [`${site.origin}/page`, true],
  ];
  for (const [url, opensOutside] of attempts) {
    await page.evaluate((address) => location.assign(address), url);
    if (opensOutside) expected.push(url);
    await expect.poll(openedLinks).toEqual(expected);
    expect(await opens(main, url)).toBe(false);
    if (opensOutside) expected.push(url);
  }
  // A frame's own `open` has no bridge around it.
  await page.evaluate((url) => {
    document.body.appendChild(document.createElement("iframe")).contentWindow?.open(url);
  }, `${site.origin}/framed`);

  await expect.poll(openedLinks).toEqual([...expected, `${site.origin}/framed`]);
  expect(await app.controls.windows()).toMatchObject([{ url: "app://renderer/index.html" }]);
  expect(await page.locator(".composerRichInput").count()).toBe(1);
  expect(site.visited).toEqual([]);
});

test("the tool sign-in popup talks to its opener, has no bridge, and stays on secure addresses", async ({
  startDesktop,
}) => {
  const site = await startForeignSite();
  const app = await startDesktop();
  const main = await app.window();
  expect(await opens(main, "http://tools.example/authorize", TOOL_AUTH_WINDOW_NAME)).toBe(false);
  const signIn = await main.page.evaluateHandle(
    ([url, name]) => ({ window: open(url, name) }),
    [`${site.origin}/authorize`, TOOL_AUTH_WINDOW_NAME],
  );
  const popup = await app.window(/\/authorize$/);
  expect(await popup.page.evaluate(() => "velmoDesktop" in window)).toBe(false);

  const message = await main.page.evaluateHandle(() => ({
    data: new Promise((resolve) => addEventListener("message", ({ data }) => resolve(data))),
  }));
  await popup.page.evaluate(() => opener.postMessage("signed in", "*"));
  expect(await message.evaluate(({ data }) => data)).toBe("signed in");

  const apiBaseUrl = await main.page.evaluate(() => velmoDesktop?.apiBaseUrl);
  const readBridge = (base?: string) =>
    fetch(`${base}/.well-known/velmo`).then(
      ({ ok }) => ok,
      () => "refused",
    );
  expect(await main.page.evaluate(readBridge, apiBaseUrl)).toBe(true);
  expect(await popup.page.evaluate(readBridge, apiBaseUrl)).toBe("refused");
  // What `open` returns tells nothing here: our own debugger may have let the popup run before the stand-in was in it.
  await opens(popup, `${site.origin}/second`, "another");
  await expect.poll(async () => (await app.controls.records()).openedLinks).toContain(`${site.origin}/second`);
  expect(await app.controls.windows()).toHaveLength(2);

  for (const url of [main.page.url(), "http://tools.example/", `/go?to=${main.page.url()}`]) {
    const refused = popup.page.waitForEvent("requestfailed");
    await popup.page.evaluate((address) => location.assign(address), url);
    expect((await refused).failure()?.errorText).toBe("net::ERR_ABORTED");
  }
  await popup.page.evaluate(() => location.assign("/go?to=/done"));
  // Chromium forgets a `close` that comes in the very moment of a change of pages.
  await expect.poll(popup.state).toMatchObject({ url: `${site.origin}/done`, loading: false });

  await signIn.evaluate(({ window }) => window?.close());
  await expect.poll(app.controls.windows).toMatchObject([{ id: main.id }]);
});

test("the client's pages and the links they open read with the user's token, and nobody else", async ({
  openDesktop,
}) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  const bridge = await main.page.evaluate(() => velmoDesktop?.apiBaseUrl);
  const address = new URL("/asset?path=/v1/conversations", bridge).href;
  const statusOf = async (url: string) => (await fetch(url)).status;
  expect(await main.page.evaluate(statusOf, address)).toBe(200);
  expect(await statusOf(address)).toBe(401);

  await opens(main, address);
  const link = await vi.waitUntil(async () => (await app.controls.records()).openedLinks[0], 15_000);
  expect(await statusOf(link)).toBe(200);
  expect(await statusOf(link.replace("conversations", "profile%2Fme"))).toBe(401);
});

test("another window of the client has storage of its own, and gets neither session nor socket", async ({
  server,
  openDesktop,
}) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  await main.page.evaluate(() => velmoDesktop?.setMiniWindowVisible({ visible: true, pin: true }));
  const mini = await app.window(MINI_WINDOW);
  expect(await mini.page.evaluate(() => localStorage.getItem("velmo.device.id"))).toBeNull();

  // This one shares the main window's storage and request hooks.
  await main.page.evaluate(() => velmoDesktop?.openVideoPlayer({ url: "https://video.example/a.mp4" }));
  const player = await app.window(/desktopVideoPlayer=1/);
  expect(await player.page.evaluate(() => localStorage.getItem("velmo.device.id"))).not.toBeNull();

  for (const { page } of [mini, player]) {
    const answers = await page.evaluate(async () => ({
      read: velmoDesktop?.readSession(),
      write: velmoDesktop?.writeSession(null),
      token: await velmoDesktop?.setAuthToken(""),
      servers: await velmoDesktop?.getServers().catch((error: Error) => error.message),
    }));
    expect(answers).toEqual({
      read: { error: "Untrusted session request" },
      write: { error: "Untrusted session request" },
      token: { ok: false },
      servers: expect.stringContaining("Untrusted server request"),
    });
  }

  const socketFate = (token: string) =>
    new Promise((resolve) => {
      const socket = new WebSocket(`${velmoDesktop?.realtimeBaseUrl}/api/v1/realtime?access_token=${token}`);
      socket.onopen = socket.onerror = ({ type }) => resolve(type);
    });
  const { accessToken } = server.mintSession(PEOPLE.pavel.id);
  expect(await main.page.evaluate(socketFate, accessToken)).toBe("open");
  expect(await player.page.evaluate(socketFate, accessToken)).toBe("error");
});
