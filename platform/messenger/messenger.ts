import { EventEmitter } from "node:events";
import type { JsonRecord } from "../../client/records/json.ts";
import { createRouter, type Router } from "./http/router.ts";
import type { Conversation, Organisation, StoredMessage, StoredSpace, User } from "./organisation.ts";
import { createRealtimeHub, type RealtimeHub } from "./realtime/hub.ts";
import type { MediaRooms } from "./resources/calls/MediaRooms.ts";
import type { CallDevice, StoredCall } from "./resources/calls/storedCall.ts";
import type { ConferenceSession, StoredConference } from "./resources/conferences/storedConference.ts";
import type { StoredRoom } from "./resources/rooms/storedRoom.ts";
import type { StateStore } from "./stateStore.ts";

/** Read whenever they are needed, so a test may change them while the server runs. */
export interface MessengerSettings {
  /** Whether made-up colleagues and the assistant answer. */
  answers: boolean;
  /** Multiplies the pauses of those answers. */
  answerPace: number;
  /** Whether Марина answers calls, and rings when asked to. It begins as `answers` does. */
  answersCalls: boolean;
  /** How long an invitation to a call rings. */
  ringSeconds: number;
  /** How long a device stays in its call without a socket or a request. */
  vanishSeconds: number;
  /** What clients report about their calls, and whether they adapt to the network. */
  callReliability: JsonRecord;
  accessTokenSeconds: number;
  codeSeconds: number;
  resendWaitSeconds: number;
  /** Whether a new number needs an invitation to sign up. */
  inviteOnly: boolean;
  /** With "required", no code opens an account. */
  ssoPolicy: "optional" | "required";
  /** Whether computers can be registered as meeting rooms. */
  meetingRooms: boolean;
}

interface Happenings {
  posted: [Conversation, StoredMessage];
  edited: [Conversation, StoredMessage];
  /** A chat was started with these users, or they were added to it. */
  joined: [Conversation, User[]];
  sessionEnded: [];
  /** Its folders, their settings, or who is in it. */
  spaceChanged: [StoredSpace];
  /** An operator has finished the chat of a client. */
  clientServed: [Conversation];
  rung: [StoredCall, callee: User];
  callActivityChanged: [User];
  /** Into a call or a conference. It is in one at a time. */
  deviceEnters: [CallDevice];
  /** Its part in a meeting, what tablets asked of it, or its equipment. */
  roomChanged: [StoredRoom];
  /** For whoever is connected otherwise than by a socket. */
  networkLost: [];
  conferenceRung: [StoredConference, callee: User];
  conferenceLeft: [StoredConference, User];
  guestAdmitted: [StoredConference, User];
  conferenceStarted: [StoredConference, ConferenceSession];
  conferenceEnded: [StoredConference, ConferenceSession];
  recordingStopped: [StoredConference, ConferenceSession];
}

/** What every resource is given. */
export interface Messenger extends Router, Pick<StateStore, "keep" | "changed" | "files"> {
  settings: MessengerSettings;
  /** For addresses that lead back to this server. Empty until it listens. */
  origin: string;
  organisation: Organisation;
  realtime: RealtimeHub;
  media: MediaRooms;
  happenings: EventEmitter<Happenings>;
  /** Aborts when the server closes. */
  closing: AbortSignal;
}

export function createMessenger(
  settings: MessengerSettings,
  store: StateStore,
  organisation: Organisation,
  media: MediaRooms,
  closing: AbortSignal,
): Messenger {
  return {
    ...createRouter(),
    keep: store.keep,
    changed: store.changed,
    files: store.files,
    settings,
    origin: "",
    organisation,
    realtime: createRealtimeHub(),
    media,
    // Each subject that listens is one more, and none ever stops.
    happenings: new EventEmitter<Happenings>().setMaxListeners(0),
    closing,
  };
}
