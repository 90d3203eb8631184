/*
 * Runs the previews end to end against a test server: one person uploads a file into a chat,
 * another reads what became of it through the public routes. The tests share a helper that
 * uploads, waits until the conversion has settled, and fetches the manifest, whose endpoints lead
 * to tiles, page texts and search. They cover workbooks, merges and search paging, documents over
 * several pages, and files that are refused.
 */
import { randomBytes } from "node:crypto";
import { zipSync } from "fflate";
import { expect, test } from "vitest";
import type { AttachmentPreview } from "../../../../client/records/message.ts";
import type {
  PreviewSearchPage,
  PreviewTextRun,
  PreviewTile,
  SecurePreviewManifest,
} from "../../../../client/records/securePreview.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { callerAs, listen, testServer } from "../../testClient.ts";
import { sampleUpload, uploader } from "../attachments/testUploads.ts";
import { documentFile, paragraph, workbookFile } from "./testDocuments.ts";

const { pavel, marina, ilya } = PEOPLE;
/**
 * Serves both as the limit of a test and as that of the polling inside it.
 */
const CONVERSION = { timeout: 30_000 };

async function previewServer() {
  // A pace of 0 takes away the wait that previewJobs puts before each conversion.
  const server = await testServer({ answerPace: 0 });
  const call = callerAs(server, marina);
  async function convert(file: File) {
    const sent = await uploader(server, pavel.id, CHATS.pavelMarina.id)([file]);
    const url = sent.attachments?.[0]?.url;
    const read = () => call<AttachmentPreview>(`GET ${url}/preview`);
    // Leaving the two waiting states is enough, so that the helper also serves files that fail or
    // are blocked.
    await expect.poll(async () => (await read()).status, CONVERSION).not.toMatch(/queued|processing/);
    return { url, ...(await read()) };
  }
  const manifestOf = async (file: File) => call<SecurePreviewManifest>(`GET ${(await convert(file)).manifest_url}`);
  return { server, call, convert, manifestOf };
}

test(
  "a workbook is converted in steps that its readers hear of, with formats, merges and panes",
  CONVERSION,
  async () => {
    const { server, call, manifestOf } = await previewServer();
    // Listening has to begin before the upload, or the processing frame could be missed.
    const { frames } = await listen(server, server.mintSession(marina.id).accessToken);
    const { sheets = [], styles = [], pages } = await manifestOf(sampleUpload("print-run.xlsx", ""));
    await expect
      .poll(() =>
        frames.filter(({ type }) => type === "attachment.preview.updated").map(({ payload }) => payload.preview),
      )
      .toMatchObject([{ status: "processing" }, { status: "ready" }]);

    expect(sheets).toMatchObject([{ name: "Тираж", frozenRows: 1, frozenColumns: 1 }, { name: "Смета" }]);
    expect(pages).toHaveLength(2);
    const first = await call<PreviewTile>(`GET ${sheets[0]?.tilesEndpoint}&row_start=0&column_start=0`);
    // Formatted numbers may hold no-break spaces, which \s matches too, so the expected texts can
    // be written with plain ones.
    const shown = first.cells.filter(({ row }) => row === 1).map(({ display }) => display?.replace(/\s/g, " "));
    expect(shown).toEqual(["Казань", "Баумана, 44", "600", "300", "150", "1 050", "25.05.2026", "Анна Гусева"]);
    // A cell carries no look of its own, just an index into the styles of the manifest.
    expect(styles[first.cells[0]?.styleId ?? 0]).toMatchObject({ bold: true, backgroundColor: "#dcedf8" });
    // Somebody outside the chat gets the same 404 as for a preview that does not exist.
    expect((await callerAs(server, ilya)(`GET ${sheets[0]?.tilesEndpoint}`)).http).toBe(404);
  },
);

test("a long merge comes with each of its tiles, and search pages through what is not hidden", CONVERSION, async () => {
  const { call, manifestOf } = await previewServer();
  // The search word stands in two columns of both sheets, 480 cells in all. One column and one
  // sheet are hidden, which leaves the 120 that the search must count.
  const rows = Array.from({ length: 120 }, (_, row) => [row === 0 ? "Север" : "", `Счёт ${row}`, "счёт скрыт"]);
  const before = '<cols><col min="3" max="3" hidden="1"/></cols>';
  const after = '<mergeCells><mergeCell ref="A1:A120"/></mergeCells>';
  const { sheets, searchEndpoint } = await manifestOf(
    workbookFile("счета.xlsx", [
      { name: "Черновик", rows, hidden: true },
      { name: "Счета", rows, before, after },
    ]),
  );
  // Tiles are 50 rows high, so this is the third one under the merge. It must bring the cell of
  // row 0, although that row lies in the first tile.
  const tile = await call<PreviewTile>(`GET ${sheets?.[0]?.tilesEndpoint}&row_start=100&column_start=0`);
  expect(tile.merges).toEqual([{ startRow: 0, startColumn: 0, endRow: 119, endColumn: 0 }]);
  expect(tile.cells).toContainEqual(expect.objectContaining({ row: 0, display: "Север" }));

  // The capitals in the query check that case does not matter.
  const search = (direction: string, cursor?: string) =>
    call<PreviewSearchPage>(`POST ${searchEndpoint}`, { query: "СЧЁТ", scope: "grid", direction, cursor, limit: 100 });
  const start = await search("forward");
  const rest = await search("forward", start.nextCursor);
  // Going backward without a cursor begins at the end: the last 100 of 120 results start at
  // position 21.
  const told = [start, rest, await search("backward", rest.previousCursor), await search("backward")];
  expect(told.map((page) => [page.total, page.startPosition, page.results.length, Boolean(page.nextCursor)])).toEqual([
    [120, 1, 100, true],
    [120, 101, 20, false],
    [120, 1, 100, true],
    [120, 21, 100, false],
  ]);
});

test(
  "a document's text runs over its pages whole, is found across lines, and links to no script",
  CONVERSION,
  async () => {
    const { call, manifestOf } = await previewServer();
    const link = (id: string) => `<w:p><w:hyperlink r:id="${id}"><w:r><w:t>${id}</w:t></w:r></w:hyperlink></w:p>`;
    // One table row with 5,850 characters, meant to be taller than a page, so that it must go on
    // in further bands.
    const tallRow = `<w:tbl><w:tr><w:tc>${paragraph("выдача карты ".repeat(450))}</w:tc></w:tr></w:tbl>`;
    const { pages = [], searchEndpoint } = await manifestOf(
      documentFile("памятка.docx", link("site") + link("script") + tallRow, {
        site: ["hyperlink", "https://example.org/"],
        script: ["hyperlink", "javascript:alert(1)"],
      }),
    );
    const texts = await Promise.all(pages.map((page) => call<{ runs: PreviewTextRun[] }>(`GET ${page.textEndpoint}`)));
    const runs = texts.flatMap((text) => text.runs);
    expect(runs.slice(0, 2).map((run) => run.link)).toEqual(["https://example.org/", undefined]);
    // Joined again, the runs must give the text to the last space: neither line ends nor page ends
    // may swallow anything.
    expect(runs.map(({ text }) => text).join("")).toBe(`sitescript${"выдача карты ".repeat(450)}`);
    // Places are fractions of the page, so a run that passes 1 would stick out of it.
    expect(runs.filter(({ x, y, width, height }) => x + width > 1 || y + height > 1)).toEqual([]);
    // These 156 characters stay under the limit of 256 for a query but do not fit on one line, so
    // the match has to cross runs.
    const longerThanALine = "выдача карты ".repeat(12);
    const found = await call<PreviewSearchPage>(`POST ${searchEndpoint}`, {
      query: longerThanALine,
      scope: "document",
    });
    expect(found.results[0]).toMatchObject({ kind: "page", runIndex: expect.any(Number) });
  },
);

test(
  "a bad file ends with its reason, and its original is given only after a warning",
  { timeout: 60_000 },
  async () => {
    const { server, call, convert } = await previewServer();
    const sheets = [{ name: "Лист", rows: [[1]] }];
    const sound = await workbookFile("", sheets).bytes();
    // A few leading bytes and the name in UTF-16 are enough to be told apart as encrypted; no real
    // document is needed.
    const encrypted = Buffer.concat([Buffer.from("d0cf11e0", "hex"), Buffer.from("EncryptedPackage", "utf16le")]);
    const bomb = Buffer.from(zipSync({ "sheet.xml": randomBytes(300_000) }));
    // The size that its directory claims.
    bomb.writeUInt32LE(3e8, bomb.lastIndexOf("PK\x01\x02") + 24);

    // The last three workbook and document cases show that sound or readable bytes do not help
    // when the content does not suit the name.
    for (const [file, status, code] of [
      [new File([], "пустой.xlsx"), "failed", "processing_failed"],
      [new File([sound.slice(0, 500)], "оборванный.xlsx"), "failed", "processing_failed"],
      [new File([bomb], "бомба.xlsx"), "failed", "too_large"],
      [new File(["просто текст"], "текст.docx"), "unsupported", "unsupported_content"],
      [new File([sound], "книга.docx"), "unsupported", "unsupported_content"],
      [new File([sound], "слайды.pptx"), "unsupported", "unsupported_content"],
      [new File([encrypted], "секрет.docx"), "unsupported", "encrypted_document"],
    ] as const) {
      expect(await convert(file), file.name).toMatchObject({ status, failure_code: code });
    }

    const macros = workbookFile("макросы.xlsx", sheets, { code: ["vbaProject", "vbaProject.bin", "Sub"] });
    const { url, status } = await convert(macros);
    expect(status).toBe("blocked");
    // Both ways to the original ask for the warning first, and a blocked file has no manifest at
    // all.
    expect((await call(`GET ${url}`)).http).toBe(428);
    expect((await call(`POST ${url}/preview/original-download`, {})).http).toBe(428);
    expect((await call(`GET ${url}/preview/manifest?revision=1`)).http).toBe(404);
    const original = await fetch(`${server.origin}/api${url}/preview/original-download`, {
      method: "POST",
      headers: { Authorization: `Bearer ${server.mintSession(marina.id).accessToken}` },
      body: JSON.stringify({ warning_acknowledged: true }),
    });
    // The original must come back byte for byte, not as a converted copy.
    expect(await original.bytes()).toEqual(await macros.bytes());
  },
);
