import { randomBytes } from "node:crypto";
import type { ExternalMedia } from "../../../media/externalMedia.ts";
import type { PlayedPart } from "../../../media/forwarder/PlayedMember.ts";
import type { MediaControls } from "../../../media/mediaControls.ts";
import { createMediaServer, type MediaServer, REMOVE_PARTICIPANT_PATH } from "../../../media/mediaServer.ts";
import { type MediaCredentials, readMediaToken, signMediaToken } from "../../../media/mediaTokens.ts";

interface Admission {
  room: string;
  identity: string;
  name: string;
  avatarUrl: string;
  /** The token's time counts from here, so that it is the same in every snapshot. */
  since: number;
  receivesOnly?: boolean;
}

const TOKEN_SECONDS = 24 * 3600;
const CLOCK_SLACK_SECONDS = 60;
const REQUEST_MS = 5000;

/** The media server whose rooms are handed out: the embedded one, unless another is named. */
export class MediaRooms {
  readonly #credentials: MediaCredentials;
  readonly #external: ExternalMedia | undefined;
  readonly #embedded: MediaServer;

  constructor(external: ExternalMedia | undefined, place: { port: number }) {
    this.#external = external;
    this.#credentials = external ?? { key: "velmo", secret: randomBytes(32).toString("base64url") };
    this.#embedded = createMediaServer(this.#credentials, place);
    // A page that stayed open over a restart comes without asking for the address.
    if (place.port && !external) void this.#embedded.url();
  }

  /** Only the embedded server can be controlled, and can play people. */
  get isEmbedded(): boolean {
    return !this.#external;
  }

  get controls(): MediaControls {
    return this.#embedded.controls;
  }

  async url(): Promise<string> {
    return this.#external?.url ?? this.#embedded.url();
  }

  token({ room, identity, name, avatarUrl, since, receivesOnly }: Admission): string {
    return signMediaToken(this.#credentials, {
      sub: identity,
      name,
      metadata: JSON.stringify({ avatar_url: avatarUrl }),
      video: { room, roomJoin: true, canSubscribe: true, canPublish: !receivesOnly, canPublishData: !receivesOnly },
      ...validity(since, TOKEN_SECONDS),
    });
  }

  /** The room that a genuine token opens. */
  roomOf(token: string): string | undefined {
    return readMediaToken(this.#credentials, token)?.video?.room;
  }

  play(room: string, parts: PlayedPart[]): void {
    this.#embedded.play(room, parts);
  }

  /** Puts someone out of a room, if they are still in it. */
  async remove(room: string, identity: string): Promise<void> {
    const claims = { video: { room, roomAdmin: true }, ...validity(Date.now(), CLOCK_SLACK_SECONDS) };
    const address = (await this.url()).replace(/^ws/, "http").replace(/\/$/, "") + REMOVE_PARTICIPANT_PATH;
    const response = await fetch(address, {
      method: "POST",
      headers: {
        Authorization: `Bearer ${signMediaToken(this.#credentials, claims)}`,
        "Content-Type": "application/json",
      },
      body: JSON.stringify({ room, identity }),
      signal: AbortSignal.timeout(REQUEST_MS),
    });
    const answer = await response.text();
    if (!response.ok && response.status !== 404) throw new Error(`Status ${response.status}: ${answer}`);
  }

  close(): Promise<void> {
    return this.#embedded.close();
  }
}

function validity(since: number, seconds: number) {
  const start = Math.floor(since / 1000);
  return { iat: since / 1000, nbf: start - CLOCK_SLACK_SECONDS, exp: start + seconds };
}
