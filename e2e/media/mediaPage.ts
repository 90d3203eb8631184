import type { Locator, Page } from "playwright";
import { MEDIA_CHAT } from "../../platform/messenger/resources/attachments/sampleMedia.ts";
import { row, showChat } from "../harness/screen.ts";

export async function showMediaChat(page: Page): Promise<void> {
  // The chat is an old one, and the list draws only the rows on screen.
  await page.locator(".chatRow").first().hover();
  while (!(await row(page, MEDIA_CHAT.title).isVisible())) await page.mouse.wheel(0, 200);
  await showChat(page, MEDIA_CHAT.title);
  await page.locator(".messageAttachmentCard").first().waitFor();
}

/** How many pixels of a drawn page are dark. */
export function inkOf(page: Locator): Promise<number> {
  return page.evaluate((canvas: HTMLCanvasElement) => {
    const image = canvas.width > 0 && canvas.getContext("2d")?.getImageData(0, 0, canvas.width, canvas.height);
    const pixels = image ? image.data : new Uint8ClampedArray();
    return pixels.filter((red, index) => index % 4 === 0 && red < 128 && pixels[index + 3] === 255).length;
  });
}
