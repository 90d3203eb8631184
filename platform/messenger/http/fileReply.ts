import { createReadStream } from "node:fs";
import type { ServerResponse } from "node:http";
import { pipeline } from "node:stream";
import type { FileStore } from "../fileStore.ts";
import type { StoredFile } from "../organisation.ts";
import { Refusal, Reply } from "./replies.ts";

interface ByteRange {
  start: number;
  /** Inclusive. */
  end: number;
}

/** Users upload these files and the client shares the origin, so nothing in them may run. */
export function fileReply(files: FileStore, file: StoredFile, disposition: "inline" | "attachment" = "inline"): Reply {
  const name = encodeURIComponent(file.name.toWellFormed()).replaceAll("'", "%27");
  return new FileReply(files.pathOf(file), file.size, {
    "Content-Type": file.type === "text/markdown" ? `${file.type}; charset=utf-8` : file.type,
    "Content-Disposition": `${disposition}; filename*=UTF-8''${name}`,
    // A browser's own PDF reader does not start in a sandbox, and nothing of that type is read as a page.
    ...(file.type !== "application/pdf" && { "Content-Security-Policy": "sandbox; default-src 'none'" }),
    "X-Content-Type-Options": "nosniff",
    "Cache-Control": "private, max-age=3600",
    "Accept-Ranges": "bytes",
  });
}

/** Streams the file, or the part that was asked for: a player seeks by asking for parts. */
class FileReply extends Reply {
  readonly #path: string;
  readonly #size: number;

  constructor(path: string, size: number, headers: Record<string, string>) {
    super(200, headers);
    this.#path = path;
    this.#size = size;
  }

  override send(response: ServerResponse): void {
    const size = this.#size;
    const range = askedRange(response.req.headers.range, size);
    if (range && range.start > range.end) return new Reply(416, { "Content-Range": `bytes */${size}` }).send(response);
    const content = createReadStream(this.#path, range);
    const missing = () => new Refusal(404, "file_not_found", "Файл не найден.").toReply().send(response);
    content.once("error", missing).once("open", () => {
      content.off("error", missing);
      // The client may have gone while the file was being opened, and piping to it would throw.
      if (response.destroyed) return void content.destroy();
      response.writeHead(range ? 206 : 200, {
        ...this.headers,
        "Content-Length": range ? range.end - range.start + 1 : size,
        ...(range && { "Content-Range": `bytes ${range.start}-${range.end}/${size}` }),
      });
      // Players hang up once they have enough; either end that fails takes the other with it.
      pipeline(content, response, () => undefined);
    });
  }
}

/** Anything but one well-formed range is answered with the whole file. */
function askedRange(header: string | undefined, size: number): ByteRange | undefined {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? "") ?? [];
  if (first) return { start: Number(first), end: Math.min(last ? Number(last) : Infinity, size - 1) };
  return last ? { start: Math.max(size - Number(last), 0), end: size - 1 } : undefined;
}
