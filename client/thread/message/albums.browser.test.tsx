import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { chat, message } from "../../conversations/testing/sampleRecords.ts";
import type { Attachment, Message } from "../../records/message.ts";
import { mountThread } from "../testing/mountThread.tsx";

/** The server has not measured it: its shape is known only once it has loaded. */
function picture(width: number, height: number, id = `${width}x${height}`): Attachment {
  const url = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`;
  return { id, kind: "image", filename: id, mime_type: "image/svg+xml", size_bytes: 1, url };
}

async function show(fields: Partial<Message>, type: "dm" | "channel" = "dm") {
  await page.viewport(1000, 800);
  const messages = [message(1, { body: "", ...fields })];
  const thread = await mountThread({ activeConversation: chat({ type }), messages });
  await expect.poll(() => thread.frame.querySelector(".messageMediaTile")).toBeTruthy();
  const boxes = (selector: string) =>
    [...thread.frame.querySelectorAll(selector)].map((element) => element.getBoundingClientRect());
  return { ...thread, boxes };
}

test("a narrow picture takes its shape when it loads, in the middle of a bubble wide enough for its caption", async () => {
  const { boxes } = await show({ body: "Длинная подпись ".repeat(9), attachments: [picture(300, 1000)] });
  await expect.poll(() => boxes(".messageMediaTile")[0]).toMatchObject({ width: 180, height: 400 });
  const [bubble, tile] = boxes(".bubble, .messageMediaTile") as [DOMRect, DOMRect];
  expect(bubble.width).toBe(315 + 4);
  expect(tile.left - bubble.left).toBeCloseTo(bubble.right - tile.right, 0);
});

test("the tallest of three pictures stands beside the others and is as high as both", async () => {
  const { boxes } = await show({ attachments: [picture(100, 100), picture(70, 100), picture(120, 100)] });
  await expect.poll(() => page.getByRole("button", { name: /x100/ }).first().element().ariaLabel).toBe("70x100");
  const [lead, upper, lower] = boxes(".messageMediaTile") as [DOMRect, DOMRect, DOMRect];
  expect([lead.top, lead.bottom]).toEqual([upper.top, lower.bottom]);
  expect(lead.width / lead.height).toBeCloseTo(0.7, 1);
});

test("the tenth of twelve pictures counts the rest, and the viewer gets them all", async () => {
  const attachments = Array.from({ length: 12 }, (_, index) => picture(30, 20, `p${index}`));
  const { app, boxes } = await show({ attachments });
  expect(boxes(".messageMediaTile")).toHaveLength(10);
  await page.getByText("+2").click();
  const items = attachments.map((attachment) => expect.objectContaining({ attachment }));
  expect(app.do.viewer.openViewer).toHaveBeenCalledWith({ kind: "media", index: 9, items });
});

test.for([
  ["alone", {}, "dm", true],
  ["in a channel", {}, "channel", false],
  ["with a reaction", { reactions: [{ emoji: "👍", count: 3 }] }, "dm", false],
  ["while uploading", { delivery_status: "pending", upload_progress: { loaded: 1, total: 2 } }, "dm", true],
] as const)("the time lies on a picture only when nothing follows it: %s", async ([, fields, type, onPicture]) => {
  const { boxes } = await show({ ...(fields as Partial<Message>), attachments: [picture(30, 20)] }, type);
  expect([boxes("time").length, boxes(".messageMediaAlbum time").length]).toEqual([1, Number(onPicture)]);
});
