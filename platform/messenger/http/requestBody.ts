/*
 * Reads a request body into memory and gives handlers one way to ask for its fields, whether it
 * came as JSON or as a multipart form. The bytes are collected up to a limit, parsed by content
 * type and wrapped. The typed getters then fall back to an empty value when a field is missing,
 * while text that cannot be parsed is refused with 400.
 */
import type { IncomingMessage } from "node:http";
import { isRecord } from "../../../shared/untrusted.ts";
import type { JsonRecord } from "../../../client/records/json.ts";
import type { UploadedFile } from "../fileStore.ts";
import type { StoredFile } from "../organisation.ts";
import { Refusal } from "./replies.ts";

const MAX_BODY_BYTES = 100 * 1024 * 1024;

/** A JSON record or a form, read the same way. A field of the wrong type reads as absent. */
export class RequestBody {
  readonly fields: JsonRecord;
  readonly #files: Map<string, UploadedFile[]>;
  /** Of an upload route: they go again unless its handler succeeds. */
  readonly storedFiles: readonly StoredFile[];

  constructor(
    fields: JsonRecord = {},
    files = new Map<string, UploadedFile[]>(),
    storedFiles: readonly StoredFile[] = [],
  ) {
    this.fields = fields;
    this.#files = files;
    this.storedFiles = storedFiles;
  }

  has(name: string): boolean {
    return this.fields[name] !== undefined;
  }

  text(name: string): string {
    const value = this.fields[name];
    return typeof value === "string" ? value : "";
  }

  number(name: string): number {
    // Form text counts as well: "12" gives 12. Absent or unreadable values give 0, so a caller
    // that must tell 0 from absent has to ask `has` first.
    return Number(this.fields[name]) || 0;
  }

  flag(name: string): boolean {
    // Only a JSON `true` counts; the text "true" from a form reads as false.
    return this.fields[name] === true;
  }

  texts(name: string): string[] {
    return this.#list(name).filter((entry) => typeof entry === "string");
  }

  records(name: string): RequestBody[] {
    // Entries that are not records are dropped, so positions in the result may differ from those
    // in the request.
    return this.#list(name)
      .filter(isRecord)
      .map((record) => new RequestBody(record));
  }

  record(name: string): RequestBody {
    const value = this.#structure(name);
    return new RequestBody(isRecord(value) ? value : {});
  }

  files(name: string): UploadedFile[] {
    return this.#files.get(name) ?? [];
  }

  #list(name: string): unknown[] {
    const value = this.#structure(name);
    return Array.isArray(value) ? value : [];
  }

  /** Forms carry lists and records as JSON text. */
  #structure(name: string): unknown {
    const value = this.fields[name];
    // Text that is not JSON is refused here, not read as absent; that includes an empty string.
    return typeof value === "string" ? parseJson(value) : value;
  }
}

export async function readRequestBody(request: IncomingMessage): Promise<RequestBody> {
  const bytes = await readBytes(request);
  const type = request.headers["content-type"] ?? "";
  // Comes before the type is looked at, because an empty text is not valid JSON and a request
  // without a body would be refused.
  if (bytes.length === 0) return new RequestBody();
  if (type.startsWith("multipart/form-data")) return readForm(bytes, type);
  const value = parseJson(bytes.toString());
  if (!isRecord(value)) throw malformed();
  return new RequestBody(value);
}

async function readBytes(request: IncomingMessage): Promise<Buffer<ArrayBuffer>> {
  const chunks: Buffer[] = [];
  let size = 0;
  // Read to the end even when it is too much: a client that is still sending never sees the answer.
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    // Beyond the limit chunks are counted but not kept, so memory stays bounded while the rest
    // arrives. A body of exactly 104,857,600 bytes still passes.
    if (size <= MAX_BODY_BYTES) chunks.push(chunk);
  }
  if (size > MAX_BODY_BYTES) throw new Refusal(413, "payload_too_large", "Файл слишком большой.");
  return Buffer.concat(chunks);
}

async function readForm(bytes: Buffer<ArrayBuffer>, type: string): Promise<RequestBody> {
  // The platform's own form parser is reached through a `Response`; it needs the full content
  // type, which carries the boundary between the parts.
  const form = await new Response(bytes, { headers: { "Content-Type": type } }).formData().catch(() => {
    throw malformed();
  });
  const fields: JsonRecord = {};
  const files = new Map<string, UploadedFile[]>();
  for (const [name, value] of form) {
    if (typeof value !== "string") {
      const file = { name: value.name, type: value.type || "application/octet-stream", bytes: await value.bytes() };
      // Several files under one name are kept in the order they were sent.
      files.set(name, [...(files.get(name) ?? []), file]);
    } else if (name.endsWith("[]")) {
      // Two entries `tags[]` with "a" and "b" become the field `tags` holding both. Each repeat
      // writes the same full list again.
      fields[name.slice(0, -2)] = form.getAll(name);
    } else {
      // Browsers send a form's line ends as CRLF, while mention offsets count them as one character.
      fields[name] = value.replaceAll("\r\n", "\n");
    }
  }
  return new RequestBody(fields, files);
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw malformed();
  }
}

function malformed(): Refusal {
  return new Refusal(400, "invalid_request", "Сервер не смог разобрать запрос.");
}
