import { existsSync, readFileSync, rmSync } from "node:fs";
import type { StoredSession } from "../../shared/desktop/bridge.ts";
import { asRecord } from "../../shared/untrusted.ts";
import { atomicWrite } from "../files/atomicWrite.ts";
import type { HostState } from "../hostState.ts";
import { isProtected, type ProtectedFile } from "./passwordStore.ts";

/** Finding no session and deleting one work even while the system's password store is locked. */
export interface SessionStore {
  read(): StoredSession | null;
  /** Null deletes the session. */
  write(session: unknown): void;
}

/** Nobody can tell who is signed in before the user has unlocked the system's password store. */
export class PasswordStoreLocked extends Error {}

interface SessionEnvelope {
  origin: string;
  instanceId: string;
  session: StoredSession;
}

export function createSessionStore({ file, origin, instanceId, storage }: ProtectedFile): SessionStore {
  return {
    read() {
      if (!existsSync(file)) return null;
      if (!isProtected(storage)) throw new PasswordStoreLocked("Разблокируйте системное хранилище паролей.");
      const envelope = JSON.parse(storage.decryptString(readFileSync(file))) as SessionEnvelope;
      if (envelope.origin !== origin || envelope.instanceId !== instanceId) {
        throw new Error("Сохранённый вход принадлежит другому серверу.");
      }
      return envelope.session;
    },
    write(session) {
      if (session === null) return rmSync(file, { force: true });
      if (!isProtected(storage)) throw new Error("Для сохранения входа требуется системное хранилище паролей.");
      if (!isSession(session)) throw new Error("Некорректная сессия.");
      const envelope: SessionEnvelope = { origin, instanceId, session };
      atomicWrite(file, storage.encryptString(JSON.stringify(envelope)));
    },
  };
}

export function endSession(host: HostState): void {
  host.sessionStore.write(null);
  host.desktopAuthToken = "";
}

function isSession(value: unknown): value is StoredSession {
  const { accessToken, refreshToken, user } = asRecord(value);
  return [accessToken, refreshToken, asRecord(user).id].every((field) => typeof field === "string");
}
