import { randomBytes } from "node:crypto";
import type { SignalResponse } from "@livekit/protocol";

/** One message to a page. */
export type Signal = NonNullable<NonNullable<ConstructorParameters<typeof SignalResponse>[0]>["message"]>;

/** The id of a room, a participant or a track. */
export function newSid(kind: "RM" | "PA" | "TR"): string {
  return `${kind}_${randomBytes(6).toString("hex")}`;
}
