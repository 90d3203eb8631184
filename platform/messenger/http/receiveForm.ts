import type { IncomingMessage } from "node:http";
import { finished, pipeline } from "node:stream/promises";
import busboy from "busboy";
import type { JsonRecord } from "../../../client/records/json.ts";
import type { FileStore } from "../fileStore.ts";
import type { StoredFile } from "../organisation.ts";
import { Refusal } from "./replies.ts";
import { RequestBody } from "./requestBody.ts";

const MAX_FILE_BYTES = 2 * 1024 ** 3;

/** A form whose files go straight to the store. `admit` throws for a caller who may not send any. */
export async function receiveForm(request: IncomingMessage, files: FileStore, admit: () => void): Promise<RequestBody> {
  const fields: JsonRecord = {};
  const arriving: Promise<StoredFile>[] = [];
  let isTooLarge = false;
  try {
    admit();
    const form = busboy({ headers: request.headers, defParamCharset: "utf8", limits: { fileSize: MAX_FILE_BYTES } });
    form.on("field", (name, value) => (fields[name] = value));
    form.on("file", (_, content, { filename: name = "", mimeType: type }) => {
      content.on("limit", () => (isTooLarge = true));
      const file = files.receive(content, { name, type });
      // Its failure is that of the whole form, which is waited for first.
      file.catch(() => undefined);
      arriving.push(file);
    });
    await pipeline(request, form);
    const stored = await Promise.all(arriving);
    if (!isTooLarge) return new RequestBody(fields, undefined, stored);
    throw new Refusal(413, "payload_too_large", "Файл слишком большой.");
  } catch (error) {
    // A client that is still sending never sees the answer.
    if (!request.readableEnded && !request.destroyed) await finished(request.resume()).catch(() => undefined);
    for (const outcome of await Promise.allSettled(arriving)) {
      if (outcome.status === "fulfilled") files.remove(outcome.value);
    }
    if (error instanceof Refusal) throw error;
    throw new Refusal(400, "invalid_request", "Файл пришел не целиком. Отправьте его ещё раз.");
  }
}
