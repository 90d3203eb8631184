import { chromium } from "playwright";
import { expect, onTestFinished, test } from "vitest";
import { closeLocalApiBridgeServer, ensureLocalApiBridgeServer } from "../../host/apiBridge/localApiBridge.ts";
import { createTestHost } from "../../host/testing/testHost.ts";
import { chromiumLaunchOptions } from "../../scripts/chromium.ts";

const THEFT = `<script>
  const request = new XMLHttpRequest();
  request.open("GET", "/asset?path=/v1/conversations", false);
  request.send();
</script>`;

const DOCUMENTS: Record<string, [type: string, content: string]> = {
  "https://evil.example/page": ["text/html", THEFT],
  "https://chat.example/v1/attachments/1": ["image/svg+xml", `<svg xmlns="http://www.w3.org/2000/svg">${THEFT}</svg>`],
};

test("a document that the user's browser opens through the bridge cannot read with the user's token", async () => {
  const fetched: string[] = [];
  async function fetch(url: string) {
    fetched.push(url);
    const [type = "application/json", content = "[]"] = DOCUMENTS[url] ?? [];
    return new Response(content, { headers: { "content-type": type } });
  }
  const host = createTestHost({ VELMO_DESKTOP_API_ORIGIN: "https://chat.example" }, { fetch });
  host.desktopAuthToken = "secret";
  const bridge = await ensureLocalApiBridgeServer(host);
  const browser = await chromium.launch(chromiumLaunchOptions("full"));
  onTestFinished(() => browser.close().then(() => closeLocalApiBridgeServer(host)));

  const page = await browser.newPage();
  for (const address of Object.keys(DOCUMENTS)) await page.goto(`${bridge}/asset?path=${address}`);
  expect(fetched).toEqual(Object.keys(DOCUMENTS));
});
