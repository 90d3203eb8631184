import { describe, expect, test } from "vitest";
import type { Attachment, Message } from "../../records/message.ts";
import { collectSharedContent } from "./collectSharedContent.ts";
import { layoutGallery } from "./galleryLines.ts";
import { clampedAspectRatio, layoutJustifiedRows } from "./justifiedRows.ts";
import { groupSharedMediaByMonthAndDay } from "./mediaDates.ts";
import { extractMessageLinks } from "./messageLinks.ts";
import { tabCount, type SharedContentState } from "./sharedContentState.ts";

function message(id: string, created_at: string, fields: Partial<Message>): Message {
  return { id, created_at, conversation_id: "chat", sender_id: "her", content_kind: "message", body: "", ...fields };
}

function file(filename: string, kind: Attachment["kind"] = "file"): Attachment {
  return { id: filename, kind, filename, mime_type: "", size_bytes: 1, url: `/${filename}` };
}

test.each([
  ["(см. https://a.ru/x). И ещё https://a.ru/x, WWW.b.ru!", ["https://a.ru/x", "WWW.b.ru"]],
  ["[https://label.ru](https://a.ru/x\\_y)", ["https://a.ru/x_y"]],
  ["https://a.ru/api/v1/attachments/1 www.a.ru/asset?path=x https://a.ru/asset", ["https://a.ru/asset"]],
  ["http://[broken", ["http://[broken"]],
])("the links of %s", (text, links) => {
  expect(extractMessageLinks(text)).toEqual(links);
});

test("messages are sorted into media, files and links, newest first", () => {
  const { media, files, links } = collectSharedContent([
    message("old", "2026-05-01T12:00", { body: "https://www.a.ru", attachments: [file("p", "image"), file("a%20b")] }),
    message("gone", "2026-05-02T12:00", { attachments: [file("gone", "image")] }),
    message("new", "2026-05-03T12:00", { body: "https://www.a.ru", attachments: [file("Voice-12.OGG")] }),
    message("s", "2026-05-04T12:00", { content_kind: "sticker", sticker: { id: "1", asset_url: "/s.webm?v=1" } }),
    message("g", "2026-05-05T12:00", { content_kind: "gif", gif: { id: "1", url: "/g" } }),
    message("gone", "2026-05-02T12:00", { attachments: [file("gone", "image")], deleted_for_all: true }),
  ]);
  expect(media.map(({ id, kind }) => `${id} ${kind}`)).toEqual(["g:gif gif", "s:sticker video", "p image"]);
  expect(files).toMatchObject([{ title: "a b", subtitle: "Файл · 1 мая 2026 г." }]);
  expect(links).toMatchObject([{ id: "new:link:0", title: "a.ru" }]);
});

test.each([
  { links: 5, found: 1, exhausted: false, shown: "1+" },
  { links: 5, found: 0, exhausted: false, shown: "…" },
  { links: 5, found: 1, exhausted: true, shown: 1 },
  { links: 0, found: 0, exhausted: false, shown: 0 },
])("a server that counts repeated links too: %o", ({ links, found, exhausted, shown }) => {
  const items = collectSharedContent(found ? [message("1", "2026-05-01", { body: "https://a.ru" })] : []);
  expect(tabCount({ items, exhausted, counts: { media: 0, files: 0, links } } as SharedContentState, "links")).toBe(
    shown,
  );
});

test("a drawing is a file, though the server counts it among media", () => {
  const items = collectSharedContent([message("1", "2026-05-01", { attachments: [file("d.svg")] })]);
  const state = { items, exhausted: true, counts: { media: 1, files: 0, links: 0 } } as SharedContentState;
  expect([tabCount(state, "media"), tabCount(state, "files")]).toEqual([0, 1]);
});

describe("the gallery", () => {
  test.each([
    { name: "a row closes before the picture that would flatten it", ratios: [1, 1, 1, 1], rows: ["3×196", "1×190"] },
    { name: "a picture joins when that is nearer to the target", ratios: [1.5, 1, 1], rows: ["3×168"] },
    { name: "a panorama is cut to size and fills its row", ratios: [10], rows: ["1×171"] },
    { name: "a row is stretched only so far", ratios: [2.4, 3.5], rows: ["1×228", "1×171"] },
  ])("$name", ({ ratios, rows }) => {
    const laid = layoutJustifiedRows(ratios, 600, 190, clampedAspectRatio);
    expect(laid.map(({ items, height }) => `${items.length}×${Math.round(height)}`)).toEqual(rows);
  });

  test("goes by months and days, and what has no date comes last, outside the timeline", () => {
    const times = ["never", "2025-12-31T23:59", "2026-01-01T00:01", "2026-01-01T09:00", "2026-01-02T09:00"];
    const { media } = collectSharedContent(times.map((at) => message(at, at, { attachments: [file(at, "image")] })));
    const { lines, days } = layoutGallery(groupSharedMediaByMonthAndDay(media), 600, () => 1);
    expect(lines.map((line) => (line.kind === "row" ? line.row.items.length : line.label)).join(" | ")).toBe(
      "Январь 2026 | пт, 2 января | 1 | чт, 1 января | 2 | Декабрь 2025 | ср, 31 декабря | 1 | Без даты | Дата неизвестна | 1",
    );
    expect(days.map(({ month }) => month.shortLabel)).toEqual(["Янв", "Янв", "Дек"]);
  });
});
