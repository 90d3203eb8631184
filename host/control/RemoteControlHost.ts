import type { Rectangle } from "electron";
import type { RemoteControlContext, RemoteControlSupport } from "../../shared/desktop/bridge.ts";
import type { RemoteControlHostEvent } from "../../shared/remoteControl/hostEvents.ts";
import { HEARTBEAT_MS, MAX_PACKET_BYTES, WATCHDOG_MS } from "../../shared/remoteControl/packets.ts";
import { createCipher, generateIdentity } from "../../shared/remoteControl/RemoteControlCipher.ts";
import { isExpired, type RemoteControlSession } from "../../shared/remoteControl/session.ts";
import { asList, asText, isOneOf, isRecord, messageOf } from "../../shared/untrusted.ts";
import { ControlledSession, type HeldInput } from "./ControlledSession.ts";
import type { ControlUi } from "./controlUi.ts";
import type { InputHelper } from "./InputHelper.ts";
import {
  type ControlledPlatform,
  isSameCapture,
  type NativeDisplay,
  type RemoteControlCapture,
  selectNativeDisplay,
} from "./nativeDisplay.ts";

export interface RemoteControlHostOptions {
  ui: ControlUi;
  helper: Pick<InputHelper, "request" | "close"> & { on(event: "failure", listener: () => void): unknown };
  platform: ControlledPlatform;
  capture(): RemoteControlCapture | null;
  toPhysicalRect(bounds: Rectangle): Rectangle;
  emit(event: RemoteControlHostEvent): void;
  /** One request below the server's remote-control sessions. */
  api(suffix: string, method: "GET" | "POST", body?: object): Promise<unknown>;
  /** Milliseconds of a clock that never jumps. */
  now?(): number;
}

export type StopReason =
  | (typeof REFUSALS)[number]
  | "app_exit"
  | "approval_failed"
  | "auth_changed"
  | "authorization_unavailable"
  | "congestion"
  | "context_changed"
  | "context_ended"
  | "heartbeat_timeout"
  | "helper_failed"
  | "invalid_input"
  | "local_stop"
  | "peer_stopped"
  | "permission_prompt"
  | "revoked"
  | "screen_changed"
  | "sharing_stopped"
  | "transport_failed";

const TICK_MS = 250;
const POLL_MS = 1000;
const RENEWAL_MS = 10_000;
const CLEAN_UP_ATTEMPTS = 5;
/** What keeps an allowed request from becoming a session, in words that the page gets to see. */
const REFUSALS = ["permission_required", "shortcut_unavailable", "display_mismatch"] as const;

/**
 * Lets one participant of a conference use the mouse and keyboard of this computer while it shares a whole screen.
 * Nothing happens without the user's consent, and everything that casts doubt on it ends the session.
 */
export class RemoteControlHost {
  readonly #options: RemoteControlHostOptions;
  readonly #now: () => number;
  /** Only while there is a context: a laptop is not woken four times a second for nothing. */
  #timer: NodeJS.Timeout | undefined;
  #context: RemoteControlContext | null = null;
  /** The shared screen is one that the helper can drive. */
  #available = false;
  #active: ControlledSession | null = null;
  /** Rises with every stop. Work that began before one gives up. */
  #generation = 0;
  #polling = false;
  /** The request that is being answered, or nothing. */
  #answering = "";
  /** Aborted when nobody can agree to that request any more. */
  #question = new AbortController();
  /** Requests that the user has been asked about. */
  readonly #seen = new Set<string>();
  #lastPage = -Infinity;
  #lastBeat = -Infinity;
  #lastPoll = -Infinity;
  #lastRenewal = -Infinity;
  #cleanUp: Promise<unknown> = Promise.resolve();

  constructor(options: RemoteControlHostOptions) {
    this.#options = options;
    this.#now = options.now ?? (() => performance.now());
    options.helper.on("failure", () => void this.stop("helper_failed", true));
  }

  /** The page reports every second what it shares and where. Null ends control, and so does its silence. */
  async updateContext(value: unknown): Promise<RemoteControlSupport> {
    const context = usableContext(value);
    if (!context) {
      clearInterval(this.#timer);
      this.#context = null;
      this.#available = false;
      await this.stop("context_ended");
      return { supported: false };
    }
    const isNew = !isSameContext(context, this.#context);
    if (!this.#context) this.#timer = setInterval(() => void this.#tick(), TICK_MS).unref();
    this.#context = context;
    if (isNew) {
      this.#available = false;
      this.#seen.clear();
      void this.stop("context_changed");
    }
    this.#lastPage = this.#now();
    try {
      const { display, permission } = await this.#probe();
      // A later report may have ended it all.
      if (!isSameContext(context, this.#context)) return { supported: false };
      this.#available = display !== null;
      if (!display && this.#active) await this.stop("display_mismatch");
      return { supported: this.#available, platform: this.#options.platform, permission };
    } catch {
      this.#available = false;
      return { supported: false };
    }
  }

  /** A packet that the page got from this participant. */
  async receive(sender: unknown, bytes: unknown): Promise<void> {
    const active = this.#active;
    if (!active || sender !== active.record.controller_identity) return;
    if (Array.isArray(bytes) && bytes.length <= MAX_PACKET_BYTES) await active.receive(Uint8Array.from(bytes));
  }

  /** Nothing is applied from this moment on. Settles when nothing is held down any more. */
  stop(reason: StopReason, helperFailed = false): Promise<void> {
    const { ui, helper, emit } = this.#options;
    const active = this.#active;
    this.#active = null;
    this.#generation++;
    this.#question.abort();
    const held = active?.close();
    ui.unregisterStop();
    ui.indicator(null);
    if (active) {
      this.#revoke(active.record.id, reason);
      emit({ kind: "state", state: "stopped", reason });
    }
    const mayBeArmed = active !== null || (this.#answering !== "" && !helperFailed);
    const cleanUp = this.#cleanUp.then(async () => {
      if (helperFailed) await letGo(helper, held);
      if (mayBeArmed) await helper.request("stop").catch(() => letGo(helper, held));
    });
    this.#cleanUp = cleanUp;
    return cleanUp;
  }

  async close(): Promise<void> {
    clearInterval(this.#timer);
    this.#context = null;
    await this.stop("app_exit");
    this.#options.helper.close();
  }

  async #tick(): Promise<void> {
    const now = this.#now();
    const active = this.#active;
    const isPageSilent = now - this.#lastPage >= WATCHDOG_MS;
    if (active && (isPageSilent || now - active.lastPeer >= WATCHDOG_MS || isExpired(active.record)))
      return this.stop("heartbeat_timeout");
    if (active && now - this.#lastBeat >= HEARTBEAT_MS) {
      this.#lastBeat = now;
      void this.#beat(active);
    }
    if (this.#polling || !this.#available || isPageSilent || now - this.#lastPoll < POLL_MS) return;
    this.#polling = true;
    this.#lastPoll = now;
    await this.#poll(active);
    this.#polling = false;
  }

  async #beat(active: ControlledSession): Promise<void> {
    try {
      await this.#sendHeartbeat(active);
      await this.#options.helper.request("heartbeat");
    } catch {
      if (this.#active === active) await this.stop("transport_failed");
    }
  }

  async #sendHeartbeat(active: ControlledSession): Promise<void> {
    const packet = await active.sealHeartbeat();
    if (this.#active !== active) return;
    const destination = active.record.controller_identity;
    this.#options.emit({ kind: "packet", destination, bytes: [...packet], reliable: true });
  }

  async #poll(active: ControlledSession | null): Promise<void> {
    const generation = this.#generation;
    const isCurrent = () => generation === this.#generation && active === this.#active;
    try {
      const sessions = asList(await this.#options.api("", "GET")).filter(
        isRecord,
      ) as object[] as RemoteControlSession[];
      if (!isCurrent()) return;
      if (active) await this.#keepAlive(active, sessions, isCurrent);
      else if (!this.#answering) this.#takeRequest(sessions);
      else if (!sessions.some(({ id, state }) => id === this.#answering && isLive(state))) this.#question.abort();
    } catch {
      if (active && isCurrent()) await this.stop("authorization_unavailable");
    }
  }

  async #keepAlive(active: ControlledSession, sessions: RemoteControlSession[], isCurrent: () => boolean) {
    const { id } = active.record;
    if (!sessions.some((session) => session.id === id && session.state === "active")) return this.stop("revoked");
    if (this.#now() - this.#lastRenewal < RENEWAL_MS) return;
    const { expires_at } = (await this.#options.api(`/${id}/renew`, "POST", {})) as RemoteControlSession;
    if (!isCurrent()) return;
    // Who controls what was settled by the consent.
    active.record = { ...active.record, expires_at };
    this.#lastRenewal = this.#now();
  }

  #takeRequest(sessions: RemoteControlSession[]): void {
    const request = sessions.find((session) => this.#isForThisScreen(session) && !this.#seen.has(session.id));
    if (!request) return;
    this.#seen.add(request.id);
    void this.#approve(request.id);
  }

  #isForThisScreen({ state, host_identity, track_sid, context_type, context_id }: RemoteControlSession): boolean {
    const context = this.#context;
    if (!context || state !== "pending" || host_identity !== context.identity) return false;
    return (
      track_sid === context.track_sid && context_type === context.context_type && context_id === context.context_id
    );
  }

  async #approve(id: string): Promise<void> {
    const { ui, api, emit } = this.#options;
    this.#answering = id;
    let wasRead = false;
    try {
      await this.#cleanUp;
      const { signal } = (this.#question = new AbortController());
      const request = (await api(`/${id}`, "GET")) as RemoteControlSession;
      wasRead = true;
      const [context, capture] = [this.#context, this.#options.capture()];
      if (!context || !capture || !this.#isForThisScreen(request)) return;
      const isAllowed = await ui.confirm(request, signal);
      signal.throwIfAborted();
      if (!isAllowed) return void (await api(`/${id}/deny`, "POST", {}));

      const demandSameScreen = () => {
        const isSame = isSameContext(context, this.#context) && isSameCapture(capture, this.#options.capture());
        if (signal.aborted || !isSame) throw new Error("context_changed");
      };
      demandSameScreen();
      await this.#activate(request, capture, demandSameScreen);
    } catch (error) {
      const reason = isOneOf(REFUSALS, messageOf(error)) ? (messageOf(error) as StopReason) : "approval_failed";
      void this.stop(reason);
      if (wasRead) this.#revoke(id, reason);
      emit({ kind: "state", state: "unavailable", reason });
      if (reason === "permission_required") ui.noticePermission();
    } finally {
      this.#answering = "";
      if (!this.#active) ui.unregisterStop();
    }
  }

  async #activate(request: RemoteControlSession, capture: RemoteControlCapture, demandSameScreen: () => void) {
    const { ui, helper, api, emit } = this.#options;
    const stopHere = () => void this.stop("local_stop");
    if ((await helper.request("permission")).permission !== true) throw new Error("permission_required");
    const { display } = await this.#probe(capture);
    if (!display) throw new Error("display_mismatch");
    if (!ui.registerStop(stopHere)) throw new Error("shortcut_unavailable");

    const identity = await generateIdentity();
    const accept = { public_key: identity.publicKey };
    const session = (await api(`/${request.id}/accept`, "POST", accept)) as RemoteControlSession;
    demandSameScreen();
    if (!isSameRequest(session, request)) throw new Error("session_changed");
    const cipher = await createCipher(session, identity, "host");
    await helper.request("arm", { display });
    demandSameScreen();

    const active = new ControlledSession(session, cipher, {
      helper,
      now: this.#now,
      end: (reason) => void (this.#active === active && this.stop(reason)),
    });
    this.#active = active;
    this.#lastRenewal = this.#now();
    this.#lastBeat = -Infinity;
    ui.indicator(session, stopHere);
    emit({ kind: "state", state: "active", sessionId: session.id });
    await this.#sendHeartbeat(active);
  }

  async #probe(capture = this.#options.capture()): Promise<{ display: NativeDisplay | null; permission: unknown }> {
    const { helper, platform, toPhysicalRect } = this.#options;
    const { displays, permission } = await helper.request("probe");
    return { display: selectNativeDisplay(asList(displays), capture, platform, toPhysicalRect), permission };
  }

  /** Should the server not hear it, it sees the session expire. */
  #revoke(id: string, reason: StopReason): void {
    this.#options.api(`/${id}/revoke`, "POST", { reason }).catch(() => {});
  }
}

function usableContext(value: unknown): RemoteControlContext | null {
  if (!isRecord(value) || value.enabled !== true || value.connected !== true) return null;
  const { context_type, context_id, identity, track_sid } = value;
  if (context_type !== "conference" || !asText(track_sid)) return null;
  return {
    enabled: true,
    connected: true,
    context_type,
    context_id: asText(context_id),
    identity: asText(identity),
    track_sid: asText(track_sid),
  };
}

function isSameContext(first: RemoteControlContext, second: RemoteControlContext | null): boolean {
  const fields = ["context_type", "context_id", "identity", "track_sid"] as const;
  return second !== null && fields.every((field) => first[field] === second[field]);
}

function isLive(state: string): boolean {
  return state === "pending" || state === "active";
}

/** The consent was for this person, this key and this screen. */
function isSameRequest(session: RemoteControlSession, request: RemoteControlSession): boolean {
  const fields = ["id", "context_id", "controller_identity", "controller_key", "host_identity", "track_sid"] as const;
  return fields.every((field) => session[field] === request[field]);
}

/** By name, since a program that was started anew does not know what the former one pressed. */
async function letGo(helper: RemoteControlHostOptions["helper"], held?: HeldInput): Promise<void> {
  if (!held || held.keys.length + held.buttons.length === 0) return;
  for (let attempt = 1; attempt <= CLEAN_UP_ATTEMPTS; attempt++) {
    try {
      return void (await helper.request("cleanup", held));
    } catch {
      // On a busy computer, the new program may not have started in time.
    }
  }
}
