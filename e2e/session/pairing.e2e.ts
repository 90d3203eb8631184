/*
 * Signs a new device in with a code approved on a device that is already signed in. The code can
 * travel either way: the first test types the new desktop's code on the known device, the second
 * lets a new browser scan the code that the known one shows. In both the known side approves
 * before the new side enters the account. The pages stay open together, as each waits for the
 * other's step.
 */
import type { Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { chatRow } from "../harness/chatPage.ts";
import { test } from "../harness/desktop.ts";

const APPROVE = "Код совпадает — разрешить вход";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const comparisonCode = (page: Page) => page.locator(".pairingComparison strong").innerText();

async function openConnectPanel(page: Page): Promise<void> {
  await button(page, "Открыть профиль").click();
  // Only the beginning is matched, so the button's name may go on after this word.
  await page.getByRole("button", { name: /^Устройства/ }).click();
  await button(page, "Подключить устройство по QR").click();
}

async function showCode(page: Page): Promise<string> {
  await button(page, "Показать QR-код").click();
  const picture = page.getByAltText("QR-код для подключения устройства");
  // An image element can exist before its picture has loaded. A natural width above zero shows
  // that it has been decoded, for which 20 seconds are allowed.
  await expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth), { timeout: 20_000 })
    .toBeGreaterThan(0);
  // The text under the picture lets tests type the code instead of reading the image.
  return page.locator(".pairingOffer code").innerText();
}

async function typeCode(page: Page, code: string): Promise<void> {
  await page.getByLabel("Код с другого устройства").fill(code);
  await page.keyboard.press("Enter");
}

test("a new desktop shows a code, is refused, shows another and is let in", async ({ openPerson, startDesktop }) => {
  const { page: known } = await openPerson(PEOPLE.pavel);
  const { page: fresh } = await (await startDesktop()).window();
  await openConnectPanel(known);
  await button(fresh, "Войти по QR-коду").click();
  await fresh.getByLabel("Название этого устройства").fill("Ноутбук Павла");

  const refusedCode = await showCode(fresh);
  await typeCode(known, refusedCode);
  await button(known, "Отклонить вход").click();
  // The refusal has to reach both sides, and each can then start over.
  for (const page of [fresh, known]) {
    await page.getByText("Вход отклонён.").waitFor();
    await button(page, "Начать заново").click();
  }
  // A refused code stays spent, even though the known device is ready for a new one.
  await typeCode(known, refusedCode);
  await known.getByText("Этот код уже использован или истёк.").waitFor();

  // Lower case checks that typing a code does not depend on the case of its letters.
  await typeCode(known, (await showCode(fresh)).toLowerCase());
  await known.getByText(/^Ноутбук Павла · desktop/).waitFor();
  // Both screens must show the same comparison code before anyone approves.
  expect(await comparisonCode(known)).toBe(await comparisonCode(fresh));
  await button(known, APPROVE).click();
  await button(fresh, "Войти в этот аккаунт").click();
  await chatRow(fresh, CHATS.launch.title).waitFor();
  await known.getByText("Новое устройство вошло в аккаунт.").waitFor();
  // The two rows are the known device and the one just let in.
  await expect.poll(() => known.locator(".deviceRow").count()).toBe(2);
});

test("a new browser scans the code of a signed-in one, and may not change the ways into the account", async ({
  server,
  openPerson,
}) => {
  const { page: known } = await openPerson(PEOPLE.pavel, { path: "about:blank" });
  const shown = Promise.withResolvers<string>();
  // The answer is fetched, read for the data behind the picture and passed on unchanged. The known
  // page starts blank so that this is in place before the application loads.
  await known.route(/\/pairings$/, async (route) => {
    const response = await route.fetch();
    shown.resolve((await response.json()).qr_data);
    await route.fulfill({ response });
  });
  await known.goto("/");
  await openConnectPanel(known);
  await showCode(known);

  // Browsers expose navigator.mediaDevices only in secure contexts, and localhost counts as one
  // even without HTTPS.
  const { page: fresh } = await openPerson(null, { baseURL: server.localhostOrigin });
  // Chromium on Linux has neither a barcode detector nor, here, a camera.
  await fresh.evaluate(
    (rawValue: string) => {
      // A canvas stream stands in for the camera. It is also kept as a global so that the test can
      // look at it after the scan.
      const camera = Object.assign(document.createElement("canvas"), { width: 4, height: 3 }).captureStream();
      navigator.mediaDevices.getUserMedia = async () => camera;
      Object.assign(globalThis, {
        camera,
        BarcodeDetector: class {
          /**
           * Whatever frame it is given, the detector reports the data taken from the known
           * device's answer.
           */
          async detect() {
            return [{ rawValue }];
          }
        },
      });
    },
    await shown.promise,
  );
  await button(fresh, "Войти по QR-коду").click();
  await button(fresh, "Сканировать QR-код").click();
  await fresh.getByText(PEOPLE.pavel.name).waitFor();
  // A stream is inactive once all its tracks have ended, so this shows that scanning released the
  // camera.
  expect(await fresh.evaluate("camera.active")).toBe(false);

  await button(fresh, "Подключить это устройство").click();
  await button(known, APPROVE).click();
  await button(fresh, "Войти в этот аккаунт").click();

  await button(fresh, "Открыть профиль").click();
  await fresh.getByRole("button", { name: "Аккаунт и безопасность" }).click();
  await button(fresh, "Отключить Северный банк").click();
  await button(fresh, "Подтвердить отключение").click();
  // A session that was let in by QR may use the account but not unlink a way into it.
  await fresh
    .getByRole("alert")
    .getByText(/QR не подходит/)
    .waitFor();
});
