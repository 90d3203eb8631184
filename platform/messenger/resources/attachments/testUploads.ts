import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Message } from "../../../../client/records/message.ts";
import type { MessengerServer } from "../../server.ts";

// For tests and measurements: files go over the wire, as a client sends them.

export function sampleUpload(name: string, type: string): File {
  return new File([readFileSync(join(import.meta.dirname, "samples", name))], name, { type });
}

/** Returns a function that sends one message of this user with files, and with any other fields of the form. */
export function uploader(server: MessengerServer, userId: string, conversationId: string) {
  const headers = { Authorization: `Bearer ${server.mintSession(userId).accessToken}` };
  return async (files: readonly File[], fields: Record<string, string> = {}): Promise<Message> => {
    const body = new FormData();
    for (const [name, value] of Object.entries(fields)) body.append(name, value);
    for (const file of files) body.append("attachments", file);
    const address = `${server.origin}/api/v1/conversations/${conversationId}/messages`;
    const response = await fetch(address, { method: "POST", headers, body });
    if (!response.ok) throw new Error(`The upload was refused: ${await response.text()}`);
    return (await response.json()) as Message;
  };
}
