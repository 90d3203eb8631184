import { asRecord, isOneOf } from "../untrusted.ts";
import { decode64, base64UrlEncode } from "../base64url.ts";
import { type RemoteControlInput, validInput } from "./inputs.ts";
import {
  directions,
  MAX_PACKET_BYTES,
  type RemoteControlPacket,
  type Role,
  type Stream,
  streams,
  TOPIC,
  VERSION,
} from "./packets.ts";
import { type RemoteControlSession, sessionContext } from "./session.ts";

/** One end's keys for one session. They are never stored. */
export interface RemoteControlIdentity {
  privateKey: CryptoKey;
  publicKey: string;
}

type Keys = Record<Role, Record<Stream, CryptoKey>>;
type Bytes = Uint8Array<ArrayBuffer>;

/** Comes of a packet that was delivered twice, and harms nobody. After any other failure the session has to end. */
export const PACKET_REPLAY = "packet_replay";

const MAX_INPUT_BYTES = 2048;
const CURVE = { name: "ECDH", namedCurve: "P-256" };
const ENCODER = new TextEncoder();
const DECODER = new TextDecoder("utf-8", { fatal: true });

export async function generateIdentity(): Promise<RemoteControlIdentity> {
  const { privateKey, publicKey } = await crypto.subtle.generateKey(CURVE, false, ["deriveBits"]);
  return { privateKey, publicKey: base64UrlEncode(new Uint8Array(await crypto.subtle.exportKey("raw", publicKey))) };
}

/** Both ends arrive at the same keys only if the server gave them the same record, and each its own public key. */
export async function createCipher(
  session: RemoteControlSession,
  identity: RemoteControlIdentity,
  role: Role,
): Promise<RemoteControlCipher> {
  if (!isOneOf(directions, role)) throw new Error("invalid role");
  const context = sessionContext(session);
  const publicKeys = { controller: session.controller_key, host: session.host_key };
  if (publicKeys[role] !== identity.publicKey) throw new Error("key binding mismatch");

  const peerKey = decode64(publicKeys[peerOf(role)]);
  const peer = await crypto.subtle.importKey("raw", peerKey, CURVE, false, []);
  const secret = await crypto.subtle.deriveBits({ name: "ECDH", public: peer }, identity.privateKey, 256);
  const material = await crypto.subtle.importKey("raw", secret, "HKDF", false, ["deriveKey"]);
  new Uint8Array(secret).fill(0);
  return new RemoteControlCipher(session.id, role, context, await deriveKeys(material, context));
}

/** Seals what one end says, and opens what the other end says, each message once and in its place. */
export class RemoteControlCipher {
  readonly #id: string;
  readonly #role: Role;
  readonly #context: string;
  /** Null once disposed. */
  #keys: Keys | null;
  readonly #sent = { reliable: 0, pointer: 0 };
  readonly #received = { reliable: 0, pointer: 0 };

  constructor(id: string, role: Role, context: string, keys: Keys) {
    this.#id = id;
    this.#role = role;
    this.#context = context;
    this.#keys = keys;
  }

  async seal(payload: RemoteControlInput, stream: Stream = "reliable"): Promise<Bytes> {
    const keys = this.#keys;
    if (!keys || !isOneOf(streams, stream) || !isAllowed(payload, stream)) throw new Error("invalid input");
    const plain = ENCODER.encode(JSON.stringify(payload));
    if (plain.length > MAX_INPUT_BYTES) throw new Error("input too large");

    // Raised before the work, so that no number is ever used for two messages.
    const seq = ++this.#sent[stream];
    if (!Number.isSafeInteger(seq)) throw new Error("sequence exhausted");
    const sealed = await crypto.subtle.encrypt(this.#place(this.#role, stream, seq), keys[this.#role][stream], plain);
    this.#demandKeys();
    const body = base64UrlEncode(new Uint8Array(sealed));
    const packet: RemoteControlPacket = { v: VERSION, id: this.#id, direction: this.#role, stream, seq, body };
    return ENCODER.encode(JSON.stringify(packet));
  }

  /** A packet that is refused changes nothing. */
  async open(bytes: Uint8Array): Promise<RemoteControlInput> {
    const keys = this.#keys;
    if (!keys || bytes.length > MAX_PACKET_BYTES) throw new Error("invalid packet");
    const { v, id, direction, stream, seq, body } = asRecord(JSON.parse(DECODER.decode(bytes)));
    const peer = peerOf(this.#role);
    const isBound = v === VERSION && id === this.#id && direction === peer;
    if (!isBound || !isOneOf(streams, stream) || !isSafeInteger(seq)) throw new Error("packet binding");

    this.#refuseReplay(stream, seq);
    const plain = await crypto.subtle.decrypt(this.#place(peer, stream, seq), keys[peer][stream], decode64(body));
    this.#demandKeys();
    this.#refuseReplay(stream, seq);

    const payload: unknown = JSON.parse(DECODER.decode(plain));
    if (!isAllowed(payload, stream)) throw new Error("invalid input");
    if (stream === "reliable" && seq !== this.#received.reliable + 1) throw new Error("packet_gap");
    this.#received[stream] = seq;
    return payload;
  }

  dispose(): void {
    this.#keys = null;
  }

  /** Ties a message to its session, direction, stream and number: moved anywhere else, it cannot be opened. */
  #place(direction: Role, stream: Stream, seq: number): AesGcmParams {
    const iv = new Uint8Array(12);
    new DataView(iv.buffer).setBigUint64(4, BigInt(seq));
    const additionalData = ENCODER.encode(JSON.stringify([this.#context, direction, stream, seq]));
    return { name: "AES-GCM", iv, additionalData };
  }

  #refuseReplay(stream: Stream, seq: number): void {
    if (seq <= this.#received[stream]) throw new Error(PACKET_REPLAY);
  }

  #demandKeys(): void {
    if (!this.#keys) throw new Error("disposed");
  }
}

async function deriveKeys(material: CryptoKey, context: string): Promise<Keys> {
  const salt = await crypto.subtle.digest("SHA-256", ENCODER.encode(context));
  const derive = (direction: Role, stream: Stream) => {
    const info = ENCODER.encode(`${TOPIC}:${direction}:${stream}`);
    const recipe = { name: "HKDF", hash: "SHA-256", salt, info };
    return crypto.subtle.deriveKey(recipe, material, { name: "AES-GCM", length: 256 }, false, ["encrypt", "decrypt"]);
  };
  const deriveBoth = async (direction: Role) => {
    const [reliable, pointer] = await Promise.all([derive(direction, "reliable"), derive(direction, "pointer")]);
    return { reliable, pointer };
  };
  const [controller, host] = await Promise.all([deriveBoth("controller"), deriveBoth("host")]);
  return { controller, host };
}

function peerOf(role: Role): Role {
  return role === "controller" ? "host" : "controller";
}

function isAllowed(payload: unknown, stream: Stream): payload is RemoteControlInput {
  return validInput(payload) && (stream === "reliable" || payload.type === "move");
}

function isSafeInteger(value: unknown): value is number {
  return Number.isSafeInteger(value);
}
