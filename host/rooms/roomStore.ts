import { existsSync, readFileSync, rmSync } from "node:fs";
import type { RoomEnrollment } from "../../shared/rooms/roomBridge.ts";
import { atomicWrite } from "../files/atomicWrite.ts";
import { isProtected, type ProtectedFile } from "../session/passwordStore.ts";
import { defaultRoomConfig, type RoomConfig } from "./roomConfig.ts";

/** All that a meeting-room computer remembers. */
export interface StoredDevice {
  config: RoomConfig;
  credential?: string;
  /** Waits for an administrator. */
  enrollment?: RoomEnrollment;
  roomId?: string;
  deviceId?: string;
}

export interface RoomStore {
  available(): boolean;
  /** Throws "secure_storage_unavailable" while the password store is locked, "room_storage_unavailable" for good. */
  read(): StoredDevice;
  write(value: StoredDevice): void;
  clear(): void;
}

interface RoomStoreEnvelope {
  version: 1;
  origin: string;
  instanceId: string;
  value: StoredDevice;
}

export function createRoomStore({ file, origin, instanceId, storage }: ProtectedFile): RoomStore {
  const available = () => isProtected(storage);

  function requireAvailable(): void {
    if (!available()) throw new Error("secure_storage_unavailable");
  }

  return {
    available,
    read() {
      requireAvailable();
      if (!existsSync(file)) return { config: defaultRoomConfig() };
      try {
        const envelope = JSON.parse(storage.decryptString(readFileSync(file))) as RoomStoreEnvelope;
        const isOwn = envelope.version === 1 && envelope.origin === origin && envelope.instanceId === instanceId;
        if (!isOwn) throw new Error("The room belongs to another server");
        if (!Array.isArray(envelope.value.config.sources)) throw new Error("The room has lost its equipment");
        return envelope.value;
      } catch (cause) {
        throw new Error("room_storage_unavailable", { cause });
      }
    },
    write(value) {
      requireAvailable();
      const envelope: RoomStoreEnvelope = { version: 1, origin, instanceId, value };
      atomicWrite(file, storage.encryptString(JSON.stringify(envelope)));
    },
    clear: () => rmSync(file, { force: true }),
  };
}
