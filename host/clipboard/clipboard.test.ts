import { mkdirSync, truncateSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, test } from "vitest";
import { clipboard } from "../testing/fakeShell.ts";
import { temporaryFolder } from "../testing/testHost.ts";
import { readClipboardFiles, readFileAtExpectedSize } from "./clipboardFiles.ts";
import { collectClipboardFilePaths } from "./clipboardPaths.ts";
import { hasCopiedFiles, readCopiedFiles } from "./systemClipboard.ts";

const MIB = 2 ** 20;

function dropFiles(names: string, encoding: "utf16le" | "latin1"): Buffer {
  const header = Buffer.alloc(20);
  header.writeUInt32LE(20, 0);
  header.writeUInt32LE(encoding === "utf16le" ? 1 : 0, 16);
  return Buffer.concat([header, Buffer.from(names, encoding)]);
}

test.each<[NodeJS.Platform, Record<string, string | Buffer>, string[]]>([
  [
    "linux",
    {
      "text/uri-list": "# note\r\n\r\nhttp://a.example/x\r\nrelative\r\nfile://remote/x\r\nFILE:///a%20b\r\n",
      "x-special/gnome-copied-files": "copy\nfile:///a%20b\nfile:///c",
    },
    ["/a b", "/c"],
  ],
  [
    "darwin",
    { NSFilenamesPboardType: "<string>/&amp;lt;&#x44F;&#1103;&#1114112;&gt;</string><string>b</string>" },
    ["/&lt;яя>"],
  ],
  ["win32", { CF_HDROP: dropFiles("C:/я\0D:/b\0\0", "utf16le") }, ["C:/я", "D:/b"]],
  ["win32", { CF_HDROP: dropFiles("C:/é\0\0", "latin1") }, ["C:/é"]],
  ["win32", { FileNameW: Buffer.from("C:/Отчёт за год\0", "utf16le"), FileName: "C:/????\0" }, ["C:/Отчёт за год"]],
  ["win32", { FileName: "C:/a\0" }, ["C:/a"]],
])("copied files on %s, case %#", async (platform, formats, paths) => {
  expect(await collectClipboardFilePaths(async (format) => Buffer.from(formats[format] ?? ""), platform)).toEqual(
    paths,
  );
});

function fileOfSize(size: number, name = "file"): string {
  const path = join(temporaryFolder(), name);
  writeFileSync(path, "");
  truncateSync(path, size);
  return path;
}

test("a file on the system's clipboard is read with its name, type and time; a broken clipboard is an empty one", async () => {
  const path = fileOfSize(2, "Фото.tar.JPG");
  utimesSync(path, 1, 1.5);
  const types = ["text/uri-list", 'electron application/osclipboard;format="x-special/gnome-copied-files"'];
  const getType = async (type: string) =>
    type === types[0] ? Promise.reject(new Error("gone")) : new Blob([pathToFileURL(path).href]);
  clipboard.read.mockResolvedValueOnce([{ types, getType }]).mockRejectedValueOnce(new Error("busy"));
  expect(await readCopiedFiles(process.platform)).toEqual({
    files: [{ name: "Фото.tar.JPG", type: "image/jpeg", lastModified: 1500, bytes: new Uint8Array(2) }],
    rejection: null,
  });
  expect(await hasCopiedFiles(process.platform)).toBe(false);
  // Another program holds it, and the page is frozen until there is an answer.
  clipboard.read.mockReturnValueOnce(new Promise(() => {}));
  expect(await hasCopiedFiles(process.platform)).toBe(false);
});

test("one file beyond a limit, or one that cannot be read, rejects them all", async () => {
  const [small, largest] = [fileOfSize(1), fileOfSize(64 * MIB)];
  const folder = join(temporaryFolder(), "Папка");
  mkdirSync(folder);
  for (const [paths, rejection] of [
    [Array<string>(21).fill(small), { code: "too_many_files", maxFileCount: 20 }],
    [[small, fileOfSize(64 * MIB + 1, "big")], { code: "file_too_large", name: "big", maxBytes: 64 * MIB }],
    [[largest, largest, small], { code: "total_too_large", maxBytes: 128 * MIB }],
    [[largest, largest, folder], { code: "unreadable_file", name: "Папка" }],
    [[small, join(folder, "gone")], { code: "unreadable_file", name: "gone" }],
  ] as const) {
    expect(await readClipboardFiles([...paths])).toEqual({ files: [], rejection });
  }
});

test("a file that grew or shrank since it was measured is neither cut nor padded", async () => {
  const path = fileOfSize(3);
  expect(await Promise.all([2, 4].map((size) => readFileAtExpectedSize(path, size)))).toEqual([
    "file_changed",
    "file_changed",
  ]);
});
