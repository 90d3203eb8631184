import { basename } from "node:path";
import type { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import { openPromise, type Entry } from "yauzl";
import { Refusal } from "../../http/replies.ts";
import { readExportedChat, type ExportedChat } from "./exportedChat.ts";

export interface ExportArchive {
  chat: ExportedChat;
  /** By the name that a message gives it. Absent when the file was left out of the export. */
  find(path: string): { size: number; open(): Promise<Readable> } | undefined;
  close(): void;
}

const MAX_JSON_BYTES = 256 * 1024 ** 2;
const MAX_ENTRIES = 200_000;
/** Pictures and videos hardly shrink. What grows more than this was made to fill a disk. */
const MAX_GROWTH = 100;
const SMALL_BYTES = 64 * 1024 ** 2;
const UTF8_NAME = 0x800;

const olderNames = new TextDecoder("ibm866");

/**
 * Nothing is unpacked here: files are read one by one, and their names only serve to find them. The reader refuses
 * names that lead out of the archive and files that are larger than they claim to be.
 */
export async function openExportArchive(path: string, size: number): Promise<ExportArchive> {
  const zip = await openPromise(path, { autoClose: false }).catch(damaged);
  try {
    const entries = new Map<string, Entry>();
    let unpacked = 0;
    for await (const entry of zip.eachEntry()) {
      entries.set(nameOf(entry), entry);
      unpacked += entry.uncompressedSize;
      if (entries.size > MAX_ENTRIES || unpacked > Math.max(size * MAX_GROWTH, SMALL_BYTES)) {
        throw new Refusal(400, "invalid_export", "Содержимое архива слишком велико. Разбейте экспорт на части.");
      }
    }
    const main = [...entries.keys()]
      .filter((name) => basename(name) === "result.json")
      .toSorted((one, other) => one.length - other.length)[0];
    const json = main === undefined ? undefined : entries.get(main);
    if (main === undefined || !json) {
      const text = "В архиве нет файла result.json. При экспорте выберите формат JSON и упакуйте всю папку в ZIP.";
      throw new Refusal(400, "invalid_export", text);
    }
    if (json.isEncrypted()) throw new Refusal(400, "invalid_export", "Архив защищен паролем. Упакуйте его без пароля.");
    if (json.uncompressedSize > MAX_JSON_BYTES) {
      throw new Refusal(400, "invalid_export", "История слишком длинная. Экспортируйте ее по частям.");
    }
    const folder = main.slice(0, -"result.json".length);
    return {
      chat: readExportedChat(await text(await zip.openReadStreamPromise(json))),
      find(filePath) {
        const entry = entries.get(folder + filePath);
        if (!entry || !entry.canDecodeFileData()) return undefined;
        return { size: entry.uncompressedSize, open: () => zip.openReadStreamPromise(entry) };
      },
      close: () => zip.close(),
    };
  } catch (error) {
    zip.close();
    throw error instanceof Refusal ? error : damaged();
  }
}

/** Older programs write Russian names without saying so. */
function nameOf({ fileName, fileNameRaw, generalPurposeBitFlag }: Entry): string {
  if (generalPurposeBitFlag & UTF8_NAME || fileNameRaw.every((byte) => byte < 128)) return fileName;
  const unmarked = fileNameRaw.toString();
  return unmarked.includes("\ufffd") ? olderNames.decode(fileNameRaw) : unmarked;
}

function damaged(): never {
  throw new Refusal(400, "invalid_export", "Это не ZIP-архив, или он поврежден. Упакуйте экспорт ещё раз.");
}
