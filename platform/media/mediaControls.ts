import type { MemberView, SourceName } from "./forwarder/commands.ts";
import type { ForwarderProcess } from "./ForwarderProcess.ts";
import type { MediaPermissions } from "./mediaTokens.ts";

/** What a page meets when it comes. */
export interface Door {
  reachable: boolean;
  /** The HTTP status with which those are turned away whose identity ends so. */
  refusal?: { status: number; ending: string };
  opened?: Promise<void>;
}

/**
 * What tests can do to a running media server. `who` is an identity, or the user id with which identities begin.
 * A control that finds nobody to act on fails.
 */
export interface MediaControls {
  /** Pages wait at the door until the returned function is called. */
  holdJoins(): () => void;
  /** Everyone, or those whose identity has this ending, until the returned function is called. */
  refuseJoins(status?: number, ending?: string): () => void;
  /** As without a network: everyone is cut off, and nothing answers. */
  goOffline(): Promise<void>;
  goOnline(): void;
  cutSocket(who: string): Promise<void>;
  /** Closes the media connections and leaves the socket open. */
  cutMedia(who: string): Promise<void>;
  /** `reason` is the protocol's number; without one, "participant removed". */
  kick(who: string, reason?: number): Promise<void>;
  unpublish(who: string, source: SourceName): Promise<void>;
  mute(who: string, source: SourceName): Promise<void>;
  /** A moment of speech is reported, whatever is heard. */
  speak(who: string): Promise<void>;
  /** Loses this share (0 to 1) of the media packets from and to them. */
  dropPackets(who: string, share: number): Promise<void>;
  setPermissions(who: string, permissions: MediaPermissions): Promise<void>;
  /** Tells everyone in their room that it is being recorded, or no longer. */
  setRecording(who: string, isRecording: boolean): Promise<void>;
  members(who?: string): Promise<MemberView[]>;
}

export function createMediaControls(door: Door, forwarder: ForwarderProcess): MediaControls {
  return {
    holdJoins() {
      const { promise, resolve } = Promise.withResolvers<void>();
      door.opened = promise;
      return () => resolve();
    },
    refuseJoins(status = 503, ending = "") {
      door.refusal = { status, ending };
      return () => void (door.refusal = undefined);
    },
    async goOffline() {
      door.reachable = false;
      if (forwarder.isRunning) await forwarder.run("cutEveryone");
    },
    goOnline: () => void (door.reachable = true),
    cutSocket: (who) => forwarder.run("cutSocket", who),
    cutMedia: (who) => forwarder.run("cutMedia", who),
    kick: (who, reason) => forwarder.run("kick", who, reason),
    unpublish: (who, source) => forwarder.run("unpublish", who, source),
    mute: (who, source) => forwarder.run("mute", who, source),
    speak: (who) => forwarder.run("speak", who),
    dropPackets: (who, share) => forwarder.run("dropPackets", who, share),
    setPermissions: (who, permissions) => forwarder.run("setPermissions", who, permissions),
    setRecording: (who, isRecording) => forwarder.run("setRecording", who, isRecording),
    members: async (who) => (forwarder.isRunning ? forwarder.run("members", who) : []),
  };
}
