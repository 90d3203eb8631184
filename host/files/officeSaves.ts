import type { StoredSession } from "../../shared/desktop/bridge.ts";
import { asRecord, asText, trimmedText } from "../../shared/untrusted.ts";
import type { Sender } from "../bridge/senderTrust.ts";
import { replaceOfficeOriginal } from "./replaceOfficeOriginal.ts";

const MAX_BYTES = 50 * 2 ** 20;

export interface OfficeSaveSurroundings {
  platform: NodeJS.Platform;
  /** The stored session, or null when this sender may not act for the signed-in user. */
  readSession(event: Sender): StoredSession | null;
  /** Null when the user cancels the dialog. */
  choosePath(name: string): Promise<string | null>;
}

/** Saves a document where the user chooses, but only for the login and the page that asked for it. */
export function createOfficeSaves({ platform, readSession, choosePath }: OfficeSaveSurroundings) {
  const pending = new Map<unknown, { frame: Sender["senderFrame"]; control: AbortController }>();

  /** `token` defaults to that of the stored session. */
  function currentLogin(event: Sender, token?: string): string | null {
    const session = readSession(event);
    return session && loginKey(session.user.id, token ?? session.accessToken);
  }

  async function save(event: Sender, request: unknown): Promise<"saved" | "cancelled"> {
    const { id, token, filename, bytes } = asRecord(request);
    const owner = currentLogin(event);
    if (!owner || owner !== currentLogin(event, asText(token))) return "cancelled";
    if (asText(id).length !== 36 || pending.has(id) || typeof filename !== "string" || !isDocument(bytes)) {
      throw new Error("Invalid Office save request");
    }

    const frame = event.senderFrame;
    const address = frame?.url;
    const control = new AbortController();
    const checkOwner = () => {
      if (event.senderFrame !== frame || frame?.url !== address || currentLogin(event) !== owner) control.abort();
      control.signal.throwIfAborted();
    };
    pending.set(id, { frame, control });
    try {
      const path = await choosePath(cleanName(filename));
      if (!path) return "cancelled";
      checkOwner();
      await replaceOfficeOriginal(path, bytes, platform, { signal: control.signal, checkOwner });
      return "saved";
    } catch {
      if (control.signal.aborted) return "cancelled";
      // The system's own message would tell the page the path.
      throw new Error("Could not save the Office original");
    } finally {
      pending.delete(id);
    }
  }

  function cancel(event: Sender, id: unknown): void {
    const entry = pending.get(id);
    if (entry && entry.frame === event.senderFrame) entry.control.abort();
  }

  return { save, cancel };
}

/** Stays the same when the token is refreshed within one login session. */
function loginKey(userId: string, token: string): string | null {
  if (!userId || !token) return null;
  const { sub, session_id } = tokenClaims(token);
  const namesSession = sub === userId && trimmedText(session_id) !== "";
  return JSON.stringify(namesSession ? [userId, "session", session_id] : [userId, "token", token]);
}

function tokenClaims(token: string): Record<string, unknown> {
  const parts = token.split(".");
  try {
    return parts.length === 3 ? asRecord(JSON.parse(Buffer.from(parts[1] ?? "", "base64url").toString())) : {};
  } catch {
    return {};
  }
}

function isDocument(bytes: unknown): bytes is Uint8Array {
  return bytes instanceof Uint8Array && bytes.length > 0 && bytes.length <= MAX_BYTES;
}

/** The name comes from whoever sent the attachment, and must not lead into another folder. */
function cleanName(filename: string): string {
  const name = filename.replace(/^.*[\\/]/s, "").replace(/[\x00-\x1f<>:"|?*]/g, "_");
  return /^\.{0,2}$/.test(name) ? "document" : name;
}
