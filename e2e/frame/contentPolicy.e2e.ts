import { expect } from "vitest";
import { test as desktopTest } from "../harness/desktop.ts";
import { test } from "../harness/fixtures.ts";

test("markup that slips into the page runs no script, and a flow hears of it", async ({ openPerson }) => {
  const { page, errors } = await openPerson(null);
  await page.getByLabel("Номер телефона", { exact: true }).waitFor();
  const attacks = [
    `<img src="data:," onerror="top.stolen = true">`,
    `<iframe srcdoc="<script>top.stolen = true</script>"></iframe>`,
    `<iframe srcdoc="<script src='data:text/javascript,top.stolen=true'></script>"></iframe>`,
    `<base href="https://evil.example/">`,
  ];
  for (const markup of attacks) {
    await page.evaluate((html) => document.body.insertAdjacentHTML("beforeend", html), markup);
    await expect.poll(() => errors.length, { message: markup }).toBeGreaterThan(0);
    errors.length = 0;
  }
  expect(await page.evaluate(() => "stolen" in window)).toBe(false);
});

desktopTest("the policy holds in the host's window too, and what it refuses is recorded", async ({ startDesktop }) => {
  const app = await startDesktop();
  const { page } = await app.window();
  await page.evaluate(() => document.body.insertAdjacentHTML("beforeend", `<img src="data:," onerror="stolen = 1">`));
  await expect.poll(async () => (await app.controls.records()).uncaught).toEqual([expect.stringContaining("Policy")]);
  expect(await page.evaluate(() => "stolen" in window)).toBe(false);
  // Ended from outside, since an orderly end would fail the test for that record.
  app.process().disconnect();
});
