import { hash, randomInt } from "node:crypto";
import type { RoomAvailability } from "../../../../client/records/meetingRoom.ts";
import {
  isRoomParticipantAdmitted,
  type RoomCommand,
  type RoomController,
  type RoomEquipment,
} from "../../../../shared/rooms/roomRecords.ts";
import { newSecret } from "../../accounts/sessions.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import { SAMPLE_ROOMS } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import type { SessionRoom } from "../conferences/storedConference.ts";

export interface StoredRoom {
  id: string;
  name: string;
  spaceId: string;
  enabled: boolean;
  computer?: RoomComputer;
  /** By the digest of each tablet's credential. */
  controllers: Map<string, RoomController>;
  /** Its last part in a meeting. */
  part?: SessionRoom;
  /** Rises with every participation, whichever the meeting. */
  generation: number;
  /** What tablets asked for and the computer has not acknowledged, oldest first. */
  commands: RoomCommand[];
  lastCommandId: number;
  equipment?: RoomEquipment;
}

export interface RoomComputer {
  id: string;
  /** Shown on its screen until an administrator enters it. */
  enrollmentCode: ShortCode;
  /** Absent until then, and again when the registration is withdrawn. */
  room?: StoredRoom;
  revoked?: boolean;
  seenAt: number;
  healthCode: string;
  /** For one change of the equipment each. */
  grants: Map<string, { code: ShortCode; approvedUntil?: number }>;
  pairingCode?: ShortCode;
  /** There is none: the server and the media server play its part. */
  isPlayed?: boolean;
}

export interface ShortCode {
  text: string;
  expiresAt: number;
}

/** Its computer reports every ten seconds. */
export const SILENT_AFTER_MS = 25_000;
const CODE_MS = 300_000;
/** Without letters and digits that look alike from across a room. */
const CODE_LETTERS = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";

/** By id, in the order of their creation. The bank has some from the start. */
export function storedRooms({ keep, organisation }: Messenger): Map<string, StoredRoom> {
  return keep("meetingRooms", () => {
    const samples = organisation.spaces.has(BANK_SPACE_ID) ? Object.values(SAMPLE_ROOMS) : [];
    return new Map(samples.map((room) => [room.id, newRoom({ ...room, spaceId: BANK_SPACE_ID })]));
  });
}

export function newRoom(details: Pick<StoredRoom, "id" | "spaceId" | "name">): StoredRoom {
  return { ...details, enabled: true, controllers: new Map(), generation: 0, commands: [], lastCommandId: 0 };
}

/** By the digest of each one's credential. */
export function roomComputers(messenger: Messenger): Map<string, RoomComputer> {
  return messenger.keep("roomComputers", () => new Map<string, RoomComputer>());
}

export function newCredential(): { credential: string; digest: string } {
  const credential = newSecret();
  return { credential, digest: digestOf(credential) };
}

export function digestOf(credential: string): string {
  return hash("sha256", credential, "base64url");
}

export function newCode(): ShortCode {
  const letters = Array.from({ length: 8 }, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)]).join("");
  return { text: `${letters.slice(0, 4)}-${letters.slice(4)}`, expiresAt: Date.now() + CODE_MS };
}

export function matchesCode(code: ShortCode | undefined, typed: string): boolean {
  const plain = (text: string) => text.toUpperCase().replaceAll(/[^A-Z0-9]/g, "");
  return code !== undefined && code.expiresAt > Date.now() && plain(code.text) === plain(typed);
}

export function isTakingPart({ part }: StoredRoom): boolean {
  return part !== undefined && part.state !== "stopped";
}

export function silenceOf({ computer }: StoredRoom): number {
  return computer?.isPlayed ? 0 : Date.now() - (computer?.seenAt ?? 0);
}

/** Those in this meeting. */
export function playedRoomsIn(messenger: Messenger, sessionId: string): SessionRoom[] {
  return [...storedRooms(messenger).values()].flatMap(({ computer, part }) =>
    computer?.isPlayed && part?.session_id === sessionId && isRoomParticipantAdmitted(part) ? part : [],
  );
}

export function availabilityOf(room: StoredRoom): RoomAvailability {
  if (!room.computer) return "unenrolled";
  if (!room.enabled) return "disabled";
  if (silenceOf(room) > SILENT_AFTER_MS) return "offline";
  return isTakingPart(room) ? "busy" : "available";
}

const REFUSALS = {
  room_conflict: [409, "Состояние комнаты изменилось. Дождитесь обновления и повторите действие."],
  forbidden: [403, "Доступ отозван или приглашение больше не действует."],
  room_mode_disabled: [403, "Режим переговорной выключен на сервере."],
  invalid_code: [400, "Код не подошёл. Он действует пять минут: возьмите новый с экрана."],
} as const;

export function roomRefusal(code: keyof typeof REFUSALS): Refusal {
  const [status, message] = REFUSALS[code];
  return new Refusal(status, code, message);
}
