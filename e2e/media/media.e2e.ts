import { statSync } from "node:fs";
import type { Page } from "playwright";
import { expect } from "vitest";
import { MEDIA_CHAT } from "../../platform/messenger/resources/attachments/sampleMedia.ts";
import { uploader } from "../../platform/messenger/resources/attachments/testUploads.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { fieldText, openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";
import { inkOf, showMediaChat } from "./mediaPage.ts";

/** One black page, stored as a scanner stores it. */
const SCAN = `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Count 1 /Kids [3 0 R]>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] /Contents 4 0 R /Resources <</XObject <</A 5 0 R>>>>>> endobj
4 0 obj <</Length 22>> stream
99 0 0 99 0 0 cm /A Do
endstream endobj
5 0 obj <</Subtype /Image /Width 8 /Height 8 /ColorSpace /DeviceGray /BitsPerComponent 1 /Length 9
/Filter [/ASCIIHexDecode /CCITTFaxDecode] /DecodeParms [null <</K -1 /Columns 8 /Rows 8>>]>> stream
26A2FFFE>
endstream endobj
trailer <</Root 1 0 R>>`;

const viewer = (page: Page) => page.getByRole("dialog", { name: "Просмотр вложения" });

async function closeViewer(page: Page) {
  await page.keyboard.press("Escape");
  await viewer(page).waitFor({ state: "detached" });
}

test("pictures and a video are looked at, copied and saved", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, { permissions: ["clipboard-read", "clipboard-write"] });
  await showMediaChat(page);

  await button(page, /^Озеро/).press("Enter");
  await viewer(page).getByText("2 / 4").waitFor();
  const showsMenu = (image: Element) =>
    image.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true }));
  expect(await viewer(page).locator("img[data-loaded]").evaluate(showsMenu)).toBe(false);
  await button(page, "Копировать").click();
  await page.getByText("Изображение скопировано.").waitFor();
  expect(await page.evaluate(async () => (await navigator.clipboard.read())[0]?.types)).toContain("image/png");
  await button(page, /^Открыть 4 из 4/).click();
  const [saved] = await Promise.all([page.waitForEvent("download"), viewer(page).getByLabel("Скачать").click()]);
  expect(saved.url()).toContain("download=1");
  expect(statSync(await saved.path()).size).toBe(13_062);

  await button(page, "Во весь экран").click();
  await button(page, "Выйти из полноэкранного режима").waitFor();
  await page.keyboard.press("Escape");
  await button(page, "Во весь экран").waitFor();
  await viewer(page).getByLabel("Закрыть", { exact: true }).click();
  await page.locator('[aria-label^="Озеро"]:focus').waitFor();

  await button(page, "IMG_0412.HEIC").click();
  await viewer(page).locator("img[data-loaded]").waitFor();
  await closeViewer(page);

  await button(page, /^Ролик/).click();
  await button(page, "2×").click();
  const reached = await viewer(page)
    .locator("video")
    .evaluate(async (video: HTMLVideoElement) => {
      while (video.readyState === 0) await new Promise(requestAnimationFrame);
      video.pause();
      video.currentTime = 4;
      await new Promise((seeked) => video.addEventListener("seeked", seeked));
      return [Math.round(video.currentTime), video.playbackRate];
    });
  expect(reached).toEqual([4, 2]);
});

test("voice notes play one at a time and are transcribed; documents open and are saved", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showMediaChat(page);
  const listen = button(page, "Слушать голосовое сообщение");
  const sounding = () =>
    page.locator("audio").evaluateAll((all: HTMLAudioElement[]) => all.map((it) => !it.paused && it.currentTime > 0));

  server.faults.refuse("GET /v1/attachments/:id", { status: 503 });
  await listen.first().click();
  await page.getByText("Не удалось воспроизвести запись.").waitFor();
  server.faults.clear();
  await listen.first().click();
  await expect.poll(sounding).toEqual([true, false]);
  await listen.last().click();
  await expect.poll(sounding).toEqual([false, true]);
  const note = page.locator("audio").last();
  await note.evaluate((audio: HTMLAudioElement) => void (audio.loop = true));
  await button(page, /^Ролик/).click();
  await expect.poll(() => note.evaluate((audio: HTMLAudioElement) => audio.paused)).toBe(true);
  await closeViewer(page);
  await page.getByLabel("Место в записи").last().click();
  await page.keyboard.type("OK");
  await fieldText(page).toBe("OK");

  await button(page, "Повторить транскрипцию").click();
  await page.locator(".voiceTranscriptPanel").nth(1).waitFor();

  await button(page, /Памятка для отделений/).click();
  const firstPage = viewer(page).getByRole("group", { name: /страница 1$/ });
  await expect.poll(() => inkOf(firstPage)).toBeGreaterThan(1000);
  // For screen readers.
  await firstPage.locator("p", { hasText: "Памятка для отделений" }).waitFor({ state: "attached" });
  await closeViewer(page);
  await button(page, /Тираж\.md/).click();
  await viewer(page).getByRole("cell", { name: "Казань, Баумана" }).waitFor();
  await closeViewer(page);

  await uploader(server, PEOPLE.marina.id, MEDIA_CHAT.id)([new File([SCAN], "Скан.pdf")]);
  await button(page, /Скан\.pdf/).click();
  await expect.poll(() => inkOf(viewer(page).getByRole("img"))).toBeGreaterThan(20_000);
  await closeViewer(page);

  await page.getByText("Памятка и тираж").click({ button: "right" });
  const names: string[] = [];
  page.on("download", (download) => names.push(download.url()));
  await page.getByRole("menuitem", { name: "Скачать вложения" }).click();
  await button(page, /Адреса доставки/).click();
  await expect.poll(() => new Set(names).size).toBe(3);
});

test("a broken, empty, huge or mislabelled file says so in its place, and none runs", async ({
  openPerson,
  server,
}) => {
  const script = '<svg xmlns="http://www.w3.org/2000/svg" onload="fetch(\'/api/v1/stolen\')"/>';
  const documents: [File, string][] = [
    [new File(["это не PDF"], "акт.PDF"), "Файл повреждён или это не PDF."],
    [new File([], "пустой.pdf"), "Файл повреждён или это не PDF."],
    [new File([], "пустой.md"), "Файл пуст"],
    [new File([new Uint8Array(9)], "архив.md"), "В нём не текст."],
    [new File(["а".repeat(600_000)], "журнал.md"), "слишком большой"],
  ];
  const send = uploader(server, PEOPLE.marina.id, CHATS.pavelMarina.id);
  await send(documents.map(([file]) => file));
  const { attachments } = await send([
    new File([script], "схема.svg", { type: "image/svg+xml" }),
    new File(["текст"], "битое.png", { type: "image/png" }),
    new File(["текст"], "битое.heic", { type: "image/heic" }),
    new File([], "битое.mp4", { type: "video/mp4" }),
  ]);
  const { page, context } = await openPerson(PEOPLE.pavel);
  await openChat(page, CHATS.pavelMarina.title);

  await button(page, "битое.png").scrollIntoViewIfNeeded();
  await expect.poll(() => page.getByText("Не удалось открыть", { exact: true }).count()).toBe(3);
  await button(page, /схема\.svg/).click();
  await viewer(page).locator("img[data-loaded]").waitFor();
  await closeViewer(page);
  await button(page, "битое.png").click();
  for (const sentence of ["открыть изображение.", "открыть HEIC-изображение.", "воспроизвести видео."]) {
    await viewer(page).getByText(`Не удалось ${sentence}`).waitFor();
    await page.keyboard.press("ArrowRight");
  }
  await closeViewer(page);

  for (const [{ name }, sentence] of documents) {
    await button(page, name).click();
    await viewer(page).getByText(sentence).waitFor();
    await closeViewer(page);
  }
  await send([new File(["план"], "план.txt"), new File(["не слайды"], "слайды.pptx")]);
  await button(page, "слайды.pptx").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Скачать вложение" }).click();
  await page.getByText("Не скачано без проверки: «слайды.pptx».").waitFor();

  // Outside the fixture's pages, for which a refused script is an error.
  const apart = await context.browser()?.newPage();
  const token = server.mintSession(PEOPLE.pavel.id).accessToken;
  await apart?.goto(`${server.origin}/api${attachments?.[0]?.url}?access_token=${token}`, { waitUntil: "networkidle" });
  await apart?.close();
  expect(server.requests("GET /v1/stolen")).toEqual([]);
});
