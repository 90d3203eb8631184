import { randomUUID } from "node:crypto";
import {
  createWriteStream,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { StoredFile } from "./organisation.ts";

/** A file as it came in a request, or as the server has just made it. */
export interface UploadedFile {
  name: string;
  type: string;
  bytes: Uint8Array;
}

/** The bytes of uploads lie in a folder beside the state, which holds only their names. */
export interface FileStore {
  store(upload: UploadedFile): StoredFile;
  /** For what is too large to be held in memory. Nothing stays of a file that does not come whole. */
  receive(content: Readable, details: Pick<StoredFile, "name" | "type">): Promise<StoredFile>;
  remove(file: StoredFile): void;
  read(file: StoredFile): Promise<Buffer>;
  pathOf(file: StoredFile): string;
  /** Deletes the files that nothing in these states names any more. */
  sweep(states: Iterable<object>): void;
  close(): void;
}

const SHIPPED = "shipped:";

/** Sample content is served from where it lies. `path` starts at the server's own folder. */
export function shippedFile(path: string, type: string, name = basename(path)): StoredFile {
  return { name, type, size: statSync(join(import.meta.dirname, path)).size, fileKey: SHIPPED + path };
}

/** Without a state file the folder is a temporary one, made at the first upload. */
export function openFileStore(stateFile: string | undefined): FileStore {
  let folder = stateFile && `${stateFile}.files`;

  function pathOf({ fileKey }: Pick<StoredFile, "fileKey">): string {
    if (fileKey.startsWith(SHIPPED)) return join(import.meta.dirname, fileKey.slice(SHIPPED.length));
    return join((folder ??= mkdtempSync(join(tmpdir(), "velmo-uploads-"))), fileKey);
  }

  function newPath(file: StoredFile): string {
    if (folder) mkdirSync(folder, { recursive: true, mode: 0o700 });
    return pathOf(file);
  }

  const remove = ({ fileKey }: StoredFile) => {
    if (!fileKey.startsWith(SHIPPED)) rmSync(pathOf({ fileKey }), { force: true });
  };

  return {
    pathOf,
    remove,
    store({ name, type, bytes }) {
      const file = { name, type, size: bytes.length, fileKey: randomUUID() };
      writeFileSync(newPath(file), bytes, { mode: 0o600 });
      return file;
    },
    async receive(content, { name, type }) {
      const file = { name, type, size: 0, fileKey: randomUUID() };
      const target = createWriteStream(newPath(file), { mode: 0o600 });
      try {
        await pipeline(content, target);
      } catch (error) {
        remove(file);
        throw error;
      }
      return { ...file, size: target.bytesWritten };
    },
    read: (file) => readFile(pathOf(file)),
    sweep(states) {
      if (!folder || !existsSync(folder)) return;
      const named = fileKeysIn(states);
      for (const fileKey of readdirSync(folder)) if (!named.has(fileKey)) rmSync(pathOf({ fileKey }), { force: true });
    },
    close() {
      if (folder && !stateFile) rmSync(folder, { recursive: true, force: true });
    },
  };
}

function fileKeysIn(states: Iterable<object>): Set<unknown> {
  const keys = new Set<unknown>();
  // A set hands out what is added while it is walked, and takes each record once.
  const reached = new Set(states);
  for (const record of reached) {
    if ("fileKey" in record) keys.add(record.fileKey);
    const parts: Iterable<unknown> =
      record instanceof Map || record instanceof Set ? record.values() : Object.values(record);
    for (const part of parts) if (part && typeof part === "object" && !ArrayBuffer.isView(part)) reached.add(part);
  }
  return keys;
}
