import { EventEmitter } from "node:events";
import { createRouter, type Router } from "./http/router.ts";
import type { Conversation, Organisation, StoredMessage } from "./organisation.ts";
import { createRealtimeHub, type RealtimeHub } from "./realtime/hub.ts";
import type { StateStore } from "./stateStore.ts";

/** Read whenever they are needed, so a test may change them while the server runs. */
export interface MessengerSettings {
  /** Whether made-up colleagues and the assistant answer. */
  answers: boolean;
  /** Multiplies the pauses of those answers. */
  answerPace: number;
  accessTokenSeconds: number;
  codeSeconds: number;
  resendWaitSeconds: number;
  /** Whether a new number needs an invitation to sign up. */
  inviteOnly: boolean;
  /** With "required", no code opens an account. */
  ssoPolicy: "optional" | "required";
}

/** What every resource is given. */
export interface Messenger extends Router, Pick<StateStore, "keep" | "changed"> {
  settings: MessengerSettings;
  organisation: Organisation;
  realtime: RealtimeHub;
  happenings: EventEmitter<{ posted: [Conversation, StoredMessage] }>;
  /** Aborts when the server closes. */
  closing: AbortSignal;
}

export function createMessenger(
  settings: MessengerSettings,
  store: StateStore,
  organisation: Organisation,
  closing: AbortSignal,
): Messenger {
  return {
    ...createRouter(),
    keep: store.keep,
    changed: store.changed,
    settings,
    organisation,
    realtime: createRealtimeHub(),
    happenings: new EventEmitter(),
    closing,
  };
}
