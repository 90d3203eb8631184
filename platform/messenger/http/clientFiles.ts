import { readFile, stat } from "node:fs/promises";
import { extname, join } from "node:path";
import { guessMimeType } from "../../../shared/mimeTypes.ts";
import { Reply } from "./replies.ts";

/** A file of the built client; an address that names none gets its page. */
export async function clientFileReply(clientDir: string, address: URL, accept = ""): Promise<Reply> {
  const segments = safeSegments(address.pathname);
  if (!segments) return new Reply(400);
  // Installers are not kept here, and the page must never be saved as one.
  if (segments[0] === "downloads") return new Reply(404);
  // The page names its files relatively, so at /invite/x it asks for /invite/assets/…: try each ending of the path.
  const endings = segments.map((_, start) => segments.slice(start));
  const wantsPage = accept.includes("text/html") || !extname(address.pathname);
  for (const ending of wantsPage ? [segments, ["index.html"]] : endings) {
    const file = join(clientDir, ...ending);
    if (!(await isFile(file))) continue;
    const type = guessMimeType(file);
    const headers = {
      "Content-Type": type.startsWith("text/") ? `${type}; charset=utf-8` : type,
      // Names under assets/ change with their content.
      "Cache-Control": ending[0] === "assets" ? "public, max-age=31536000, immutable" : "no-cache",
    };
    return new Reply(200, headers, await readFile(file));
  }
  return new Reply(404);
}

function safeSegments(path: string): string[] | undefined {
  const segments = decoded(path).split(/[/\\]/).filter(Boolean);
  return segments.includes("..") ? undefined : segments;
}

/** A garbled link names no file. It gets the page, which says what is wrong. */
function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}

function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    (entry) => entry.isFile(),
    () => false,
  );
}
