import { useEffect, useState } from "react";
import { useStore } from "zustand";
import type { Conference } from "../../records/conference.ts";
import type { RosterInviteMode } from "../../records/conferenceSession.ts";
import { useApp } from "../../runtime/context.ts";
import { RosterReader } from "./RosterReader.ts";

/** The list of one meeting; mount it anew for another one. Any change of the conference may have changed the list too. */
export function useConferenceRoster(conference: Conference, sessionId: string) {
  const app = useApp();
  const [reader] = useState(() => new RosterReader(app, sessionId));
  useEffect(() => reader.watch(), [reader]);
  useEffect(() => void reader.refresh(), [reader, conference]);
  return {
    ...useStore(reader.view),
    invite: (userId: string, mode: RosterInviteMode) => reader.invite(userId, mode),
    cancel: (userId: string, generation: number) => void reader.cancel(userId, generation),
  };
}
