// The host answers these only right after a paste by the user: call them from the paste handler, before any `await`.
import type { ClipboardFilesResult, ClipboardRejection } from "../../../shared/desktop/bridge.ts";
import { asRecord, isFiniteNumber } from "../../../shared/untrusted.ts";
import { countOf } from "../../look/plural.ts";
import { askHost, desktopBridge } from "./bridge.ts";

export interface PastedFiles {
  files: File[];
  /** Empty when there is nothing to tell the user. */
  error: string;
}

const ADD_IT = "Добавьте его через меню «Вложения».";
const ADD_THEM = "Добавьте их через меню «Вложения».";
const FAILED_TEXT = "Не удалось вставить файлы из буфера. Добавьте их через меню «Вложения».";

export function desktopHasClipboardFiles(): boolean {
  try {
    return desktopBridge()?.hasClipboardFiles() === true;
  } catch {
    return false;
  }
}

export async function desktopReadClipboardFiles(): Promise<PastedFiles> {
  if (!desktopBridge()?.readClipboardFiles) return { files: [], error: "" };
  const reply = await askHost((bridge) => bridge.readClipboardFiles(), []);
  return readClipboardReply(reply) ?? { files: [], error: FAILED_TEXT };
}

/** Null when the host's reply holds neither files nor a reason. */
function readClipboardReply(reply: ClipboardFilesResult | []): PastedFiles | null {
  if (Array.isArray(reply)) return null;
  if (reply.rejection) return { files: [], error: clipboardRejectionMessage(reply.rejection) };
  return Array.isArray(reply.files) ? { files: reply.files.flatMap((entry) => toFile(entry) ?? []), error: "" } : null;
}

function clipboardRejectionMessage({ code, name, maxBytes, maxFileCount }: ClipboardRejection): string {
  const file = `«${name || "без названия"}»`;
  const size =
    isFiniteNumber(maxBytes) && maxBytes > 0 ? `${Math.floor(maxBytes / 1024 ** 2)} МБ` : "допустимый размер";
  switch (code) {
    case "too_many_files":
      return `За один раз можно вставить не более ${countOf(maxFileCount ?? 20, ["файла", "файлов", "файлов"])}. ${ADD_THEM}`;
    case "file_too_large":
      return `Файл ${file} слишком большой для вставки из буфера (максимум ${size}). ${ADD_IT}`;
    case "total_too_large":
      return `Общий размер вставляемых файлов превышает ${size}. ${ADD_THEM}`;
    case "file_changed":
      return `Файл ${file} изменился во время вставки. Скопируйте его ещё раз или добавьте через меню «Вложения».`;
    default:
      return `Не удалось прочитать файл ${file}. ${ADD_IT}`;
  }
}

function toFile(entry: unknown): File | undefined {
  const { name, type, lastModified, bytes } = asRecord(entry);
  const contents = fileContents(bytes);
  if (typeof name !== "string" || !name.trim() || !contents) return undefined;
  return new File([contents], name, {
    type: typeof type === "string" ? type : "application/octet-stream",
    lastModified: isFiniteNumber(lastModified) ? lastModified : Date.now(),
  });
}

function fileContents(bytes: unknown): BlobPart | undefined {
  if (bytes instanceof ArrayBuffer) return bytes;
  if (!ArrayBuffer.isView(bytes)) return undefined;
  const { buffer, byteOffset, byteLength } = bytes;
  // A file cannot be made of shared memory, so that is copied.
  return buffer instanceof ArrayBuffer
    ? new Uint8Array(buffer, byteOffset, byteLength)
    : new Uint8Array(buffer, byteOffset, byteLength).slice();
}
