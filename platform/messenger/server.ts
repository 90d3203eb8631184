/*
 * Puts the messenger together and serves it on the loopback address. The state store comes first,
 * because the organisation and the place of the media server are taken from it; the messenger
 * built on them is then shared by the resources, the API and the socket gate. A plain request
 * passes the address check, then the API, then the client's files, while upgrades go straight to
 * the gate. Closing runs the other way and saves the state near the end.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { type ExternalMedia, externalMediaFromEnvironment } from "../media/externalMedia.ts";
import { createControls, type MessengerControls } from "./controls.ts";
import { requestAddress } from "./http/addresses.ts";
import { createApi } from "./http/api.ts";
import { clientFileReply } from "./http/clientFiles.ts";
import { Reply } from "./http/replies.ts";
import { createMessenger, type MessengerSettings } from "./messenger.ts";
import { createSocketGate } from "./realtime/socketGate.ts";
import { RESOURCES } from "./resources.ts";
import { MediaRooms } from "./resources/calls/MediaRooms.ts";
import type { GeneratedSize } from "./sample/generated.ts";
import { sampleOrganisation } from "./sample/sampleOrganisation.ts";
import { openStateStore } from "./stateStore.ts";

export interface MessengerServerOptions extends Partial<MessengerSettings> {
  /** Without one, any free port. */
  port?: number;
  /** The built client, served on the same origin. */
  clientDir?: string;
  /** Keeps sessions and messages from one run to the next. */
  stateFile?: string;
  /** Made-up chats of any number and length, in place of the sample ones. */
  generated?: GeneratedSize;
  /** Carries the calls in place of the embedded media server. Without it, the environment may name one. */
  externalMedia?: ExternalMedia;
}

export interface MessengerServer extends MessengerControls {
  port: number;
  origin: string;
  /** The same server under another origin, where a browser can hold a second session. */
  localhostOrigin: string;
  close(): Promise<void>;
}

/**
 * settingsOf hands out a copy, so changing the settings of one server leaves the defaults of the
 * next as they are.
 */
const FULL_RELIABILITY = {
  diagnostics_version: 2,
  policy_version: 1,
  mode: "enforce",
  recovery_diagnostics: 1,
  conference_diagnostics: 1,
  audio_diagnostics: 1,
  field_diagnostics: 1,
};

export async function startMessengerServer(options: MessengerServerOptions = {}): Promise<MessengerServer> {
  const store = openStateStore(options.stateFile);
  // The store and MediaRooms hold the same object, so what is changed in it in place is saved with
  // the rest of the state.
  const mediaPlace = store.keep("mediaPlace", () => ({ port: 0 }));
  const media = new MediaRooms(options.externalMedia ?? externalMediaFromEnvironment(), mediaPlace);
  const closing = new AbortController();
  // The sample is made just when the state has no organisation yet. With a state file that already
  // holds one, `generated` changes nothing.
  const organisation = store.keep("organisation", () => sampleOrganisation(Date.now(), options.generated));
  const messenger = createMessenger(settingsOf(options), store, organisation, media, closing.signal);
  for (const register of RESOURCES) register(messenger);
  const api = createApi(messenger);
  const gate = createSocketGate(messenger);

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = requestAddress(request);
    // 421 says that the request came to the wrong server, as with a Host header that
    // requestAddress does not accept.
    if (!address) return new Reply(421).send(response);
    if (api.serves(request.method ?? "GET", address)) return api.answer(request, response, address);
    // Files are for reading, so other methods end here, as does every request outside the API when
    // no client folder is given.
    if (!options.clientDir || !["GET", "HEAD"].includes(request.method ?? "")) return new Reply(404).send(response);
    (await clientFileReply(options.clientDir, address, request.headers.accept)).send(response);
  }

  const http = createServer((request, response) => {
    answer(request, response).catch((error: unknown) => {
      console.error("The messenger server could not answer", error);
      // Part of the answer may already be sent, so a proper error status is no longer certain to
      // be possible. Cutting the connection at least keeps the browser from waiting.
      response.destroy();
    });
  });
  http.on("upgrade", gate.upgrade);
  await once(http.listen(options.port ?? 0, "127.0.0.1"), "listening");
  // With port 0 the system picks the port, so the origin can be known only after listening has
  // begun.
  const { port } = http.address() as AddressInfo;
  const origin = `http://127.0.0.1:${port}`;
  messenger.origin = origin;
  // Desktop clients remember the instance id, so it is saved even if nothing else happens.
  store.changed();

  return {
    ...createControls(messenger, api, gate, origin),
    port,
    origin,
    localhostOrigin: `http://localhost:${port}`,
    async close() {
      closing.abort();
      // http.close stops new connections but waits for the open ones, so its promise is awaited
      // only after closeAllConnections has ended those.
      const closed = new Promise((resolve) => http.close(resolve));
      http.closeAllConnections();
      await Promise.all([closed, media.close()]);
      // Saved after the connections and the media have ended, so that changes made while closing
      // are kept too. The file store closes last.
      store.flush();
      store.files.close();
    },
  };
}

/**
 * Fills in the defaults; an option given as undefined gets its default as well. answersCalls
 * follows `answers` unless set: { answers: false } turns both off, while { answers: false,
 * answersCalls: true } still has calls answered.
 */
function settingsOf(options: MessengerServerOptions): MessengerSettings {
  const {
    answers = true,
    answerPace = 1,
    answersCalls = answers,
    ringSeconds = 45,
    vanishSeconds = 45,
    callReliability = { ...FULL_RELIABILITY },
    accessTokenSeconds = 900,
    codeSeconds = 300,
    resendWaitSeconds = 30,
    inviteOnly = false,
    ssoPolicy = "optional",
    meetingRooms = true,
  } = options;
  const calls = { answersCalls, ringSeconds, vanishSeconds, callReliability };
  return {
    ...calls,
    answers,
    answerPace,
    accessTokenSeconds,
    codeSeconds,
    resendWaitSeconds,
    inviteOnly,
    ssoPolicy,
    meetingRooms,
  };
}
