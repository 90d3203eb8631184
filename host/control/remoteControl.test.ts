/*
 * Runs a real controller and a real host against each other on fake time, joined by a scripted
 * room, server, helper and user interface. twoComputers wires them up, controlled brings them as
 * far as active control, and pass moves the clock while real cipher work catches up. The tests
 * then disturb one thing and compare what the helper was told to do, what the host emitted and
 * which states the controller went through.
 */
import { EventEmitter } from "node:events";
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { RemoteControlController } from "../../client/calls/remoteControl/RemoteControlController.ts";
import type { RemoteControlHostEvent } from "../../shared/remoteControl/hostEvents.ts";
import type { RemoteControlSession } from "../../shared/remoteControl/session.ts";
import type { RemoteControlCapture } from "./nativeDisplay.ts";
import { RemoteControlHost } from "./RemoteControlHost.ts";

const CONTROLLER = "anna:laptop";
const HOST = "olga:desktop";
/**
 * The server's sessions, the controller and the host's context all share these values. A test
 * breaks the match by changing one of them, such as track_sid.
 */
const BINDING = { context_type: "conference", context_id: "meeting", host_identity: HOST, track_sid: "TR_1" } as const;
const CONTEXT = { enabled: true, connected: true, ...BINDING, identity: HOST };
const CLICK = { type: "button", x: 0.5, y: 0.5, button: 0 } as const;
const SHIFT = { type: "key", code: "ShiftLeft" } as const;
const AREA = { x: 0, y: 0, width: 1920, height: 1080 };

/**
 * Taken while the module loads, before the fake timers replace setImmediate, so that pass can
 * still wait for a real turn of the event loop.
 */
const afterEvents = setImmediate;
/** The ciphers work in real time, whatever the clock says. */
const cipherWork = new Set<unknown>();

beforeEach(() => {
  for (const name of [
    "encrypt",
    "decrypt",
    "generateKey",
    "exportKey",
    "importKey",
    "deriveBits",
    "deriveKey",
    "digest",
  ] as const) {
    // Fetched before the spy takes its place, or the mock would call itself, and bound because
    // these methods throw without their receiver.
    const work = crypto.subtle[name].bind(crypto.subtle) as (...values: unknown[]) => Promise<never>;
    vi.spyOn(crypto.subtle, name).mockImplementation((...values: unknown[]) => {
      const done = work(...values);
      cipherWork.add(done);
      // The caller gets the promise that settles after the entry is removed, so work leaves the
      // set before its result is used.
      return done.finally(() => cipherWork.delete(done));
    });
  }
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
});

/**
 * Moves the clock in steps of at most 100 ms and lets the ciphers finish after each, so that
 * timers do not run far ahead of the encryption they depend on. pass(250) takes steps of 100, 100
 * and 50; pass(0) still takes one step of 0, which settles whatever is pending.
 */
async function pass(ms = 0) {
  for (let rest = ms; rest >= 0; rest -= 100) {
    await vi.advanceTimersByTimeAsync(Math.min(rest, 100));
    // Finished work can set off more of it, so this repeats until a turn of the event loop leaves
    // the set empty.
    do {
      await Promise.allSettled(cipherWork);
      await new Promise((resolve) => afterEvents(resolve));
    } while (cipherWork.size > 0);
  }
}

/** Анна asks for control of Ольга's computer. Both ends are real; the server, the room and the helper are scripted. */
async function twoComputers() {
  const sessions: RemoteControlSession[] = [];
  const calls: string[] = [];
  const done: object[] = [];
  const events: RemoteControlHostEvent[] = [];
  const states: string[] = [];
  const room = { isOpen: true, packets: [] as Uint8Array[] };
  const shared = { capture: { kind: "screen", displayId: "1", bounds: AREA } as RemoteControlCapture };
  /** What a server that lies puts into its records. */
  const lies = { created: {}, accepted: {}, renewed: {} };
  // The same rectangle as the capture's, which is what selectNativeDisplay compares on win32;
  // there the ids "a" and "1" need not agree. Tests empty this very array, and the helper's next
  // answer shows it.
  const displays = [{ id: "a", ...AREA }];

  // Plays the server. "/0/accept" splits into an empty string, the id "0" and the action "accept".
  // A GET without an id lists the sessions, and any other call without one creates a pending
  // session. Answers are copies, so neither end can change the server's record by changing what it
  // received.
  async function api(suffix: string, method: string, body: object = {}): Promise<unknown> {
    const [, id, action] = suffix.split("/");
    if (!id && method === "GET") return structuredClone(sessions);
    let session = sessions.find((known) => known.id === id);
    if (!session) {
      const { public_key: controller_key } = body as { public_key: string };
      const names = { controller_identity: CONTROLLER, controller_name: "Анна", host_platform: "desktop-macos" };
      session = {
        id: `${sessions.length}`,
        room: "room",
        state: "pending",
        controller_key,
        ...BINDING,
        ...names,
        ...lies.created,
      };
      sessions.unshift(session);
    }
    // Logged with its reason if it has one, otherwise as the bare action, which is what the tests
    // look for with "renew" and "deny".
    if (action) calls.push(`${action} ${(body as { reason?: string }).reason ?? ""}`.trim());
    if (action === "accept") {
      Object.assign(session, {
        state: "active",
        host_key: (body as { public_key: string }).public_key,
        ...lies.accepted,
      });
    } else if (action === "deny" || action === "revoke") session.state = "over";
    // A lie about a renewal changes only this answer, while those about creation and acceptance
    // are stored in the session and show up in later lists too.
    return structuredClone(action === "renew" ? { ...session, ...lies.renewed } : session);
  }

  const helper = Object.assign(new EventEmitter<{ failure: [] }>(), {
    permission: true,
    async request(op: string, fields: { event?: object } = {}) {
      // Routine requests stay out of the record. An input is kept as its bare event and anything
      // else together with its op, so tests can tell the two apart by whether op is there.
      if (op !== "probe" && op !== "permission" && op !== "heartbeat") done.push(fields.event ?? { op, ...fields });
      return { displays, permission: helper.permission };
    },
    close() {},
  });
  const ui = {
    confirm: vi.fn(async (_session: RemoteControlSession, _signal: AbortSignal) => true),
    registerStop: vi.fn((_handler: () => void) => true),
    unregisterStop: vi.fn(),
    indicator: vi.fn(),
    noticePermission: vi.fn(),
  };
  const host = new RemoteControlHost({
    ui,
    helper,
    platform: "win32",
    capture: () => shared.capture,
    toPhysicalRect: (bounds) => bounds,
    api,
    // State events are only recorded. Others carry bytes for the controller, and are lost while
    // the room is closed. The controller is declared further down, so no packet may be emitted
    // before that line has run.
    emit(event) {
      if (event.kind === "state") events.push(event);
      else if (room.isOpen) void controller.receive(HOST, Uint8Array.from(event.bytes));
    },
  });
  const controller = new RemoteControlController({
    binding: BINDING,
    api: api as (suffix: string, method: string, body?: object) => Promise<RemoteControlSession>,
    async send(packet) {
      // Kept even when the room is closed, so that a test can hold packets back and deliver them
      // by hand later.
      room.packets.push(packet);
      if (room.isOpen) await host.receive(CONTROLLER, [...packet]);
    },
    onState: ({ state, reason }) => states.push(`${state} ${reason}`.trim()),
  });
  // The page of the sharing computer.
  const page = { context: CONTEXT as object | null };
  // Repeats the context every second, as a living page does. Setting page.context to null only
  // silences these reports, whereas updateContext(null) tells the host outright that the context
  // is gone; the two end control for different reasons.
  const report = setInterval(() => page.context && void host.updateContext(page.context), 1000);
  onTestFinished(() => {
    clearInterval(report);
    controller.stop();
    void host.close();
  });
  await host.updateContext(CONTEXT);
  return { host, controller, helper, ui, room, page, shared, lies, displays, sessions, calls, done, events, states };
}

/**
 * Three seconds of fake time cover the request, the consent and the acceptance. The record of the
 * helper is emptied afterwards, so tests see only what happens under control.
 */
async function controlled() {
  const computers = await twoComputers();
  void computers.controller.request();
  await pass(3000);
  expect(computers.states.at(-1)).toBe("active");
  computers.done.length = 0;
  return computers;
}

test("after the consent everything is done in order, for as long as both are there", async () => {
  const { controller, ui, done, states, calls } = await controlled();
  expect(ui.confirm).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ controller_name: "Анна" }),
    expect.anything(),
  );
  expect(ui.indicator).toHaveBeenLastCalledWith(
    expect.objectContaining({ controller_name: "Анна" }),
    expect.anything(),
  );
  await pass(30_000);
  controller.send({ ...SHIFT, down: true });
  controller.send({ ...CLICK, down: true });
  controller.send({ type: "text", text: "Ё" });
  controller.send({ ...SHIFT, down: false });
  await pass(100);
  expect(done).toMatchObject([{ ...SHIFT, down: true }, { ...CLICK, down: true }, { text: "Ё" }, { down: false }]);
  expect(JSON.stringify(done)).not.toContain("challenge");
  // About 33 seconds have passed since the request, with three renewals among them, and the
  // controller never left the active state.
  expect([states, calls.filter((call) => call === "renew").length]).toEqual([["pending", "active"], 3]);
});

type Computers = Awaited<ReturnType<typeof controlled>>;

describe("control ends, and what is held is let go, when", () => {
  // Each row holds one way for control to end and the reason that the host must report for it.
  test.each<[string, (computers: Computers) => unknown, reason: string]>([
    ["the screen is locked, or the page goes", ({ host }) => host.updateContext(null), "context_ended"],
    [
      "another screen is shared",
      ({ host }) => host.updateContext({ ...CONTEXT, track_sid: "TR_2" }),
      "context_changed",
    ],
    ["the screen is no longer one of the helper's", ({ displays }) => displays.splice(0), "display_mismatch"],
    ["the page falls silent", ({ page }) => (page.context = null), "heartbeat_timeout"],
    ["the room is lost", ({ room }) => (room.isOpen = false), "heartbeat_timeout"],
    [
      "the lease runs out",
      ({ lies }) => (lies.renewed = { expires_at: new Date(0).toISOString() }),
      "heartbeat_timeout",
    ],
    ["the server takes it back", ({ sessions }) => sessions.splice(0), "revoked"],
    ["the user presses the shortcut", ({ ui }) => ui.registerStop.mock.lastCall?.[0](), "local_stop"],
    ["the user presses the bar's button", ({ ui }) => ui.indicator.mock.lastCall?.[1](), "local_stop"],
    ["the colleague stops", ({ controller }) => controller.stop(), "peer_stopped"],
    ["the helper crashes", ({ helper }) => helper.emit("failure"), "helper_failed"],
  ])("%s", async (_, end, reason) => {
    const computers = await controlled();
    const { controller, ui, done, events, room } = computers;
    // Left pressed on purpose, so that there is something to let go when control ends.
    controller.send({ ...SHIFT, down: true });
    await pass(100);
    await end(computers);
    // Silence has to last a while before it counts, and a false expiry is seen only with the next
    // renewal, so the timeouts get 13 seconds. The other ends need no more than 1.5.
    await pass(reason === "heartbeat_timeout" ? 13_000 : 1500);
    expect(events).toContainEqual({ kind: "state", state: "stopped", reason });
    expect(done.at(-1)).toEqual({ op: "stop" });
    // Shift went down and never up, so after a crash the cleanup has to name it before the final
    // stop.
    if (reason === "helper_failed") expect(done.at(-2)).toEqual({ op: "cleanup", keys: ["ShiftLeft"], buttons: [] });
    expect(ui.indicator).toHaveBeenLastCalledWith(null);

    // Control must not come back to life: with the room open again, the last three packets are
    // replayed and a new click is sent, and the helper's record may not grow.
    const count = done.length;
    room.isOpen = true;
    for (const packet of room.packets.slice(-3)) await computers.host.receive(CONTROLLER, [...packet]);
    controller.send({ ...CLICK, down: true });
    await pass(5000);
    expect(done).toHaveLength(count);
    // The space at the end asks for a reason after the state, since a bare "idle" would have been
    // trimmed.
    expect(computers.states.at(-1)).toMatch(/^idle /);
  });
});

// Each row spoils one condition before the request is made. Where no reason is given, the host
// must not emit any event at all.
test.each<[string, (computers: Awaited<ReturnType<typeof twoComputers>>) => unknown, reason?: string]>([
  ["the user refuses", ({ ui }) => ui.confirm.mockResolvedValue(false)],
  ["the request is for another screen", ({ lies }) => (lies.created = { track_sid: "TR_9" })],
  [
    "another screen is shared meanwhile",
    ({ ui, shared }) => onConsent(ui, () => (shared.capture = { ...shared.capture, displayId: "2" })),
    "approval_failed",
  ],
  [
    "the screen is locked meanwhile",
    ({ ui, host }) => onConsent(ui, () => host.updateContext(null)),
    "approval_failed",
  ],
  ["the system forbids it", ({ helper }) => (helper.permission = false), "permission_required"],
  ["there is no shortcut to stop it", ({ ui }) => ui.registerStop.mockReturnValue(false), "shortcut_unavailable"],
  ["the server puts in somebody else", ({ lies }) => (lies.accepted = { controller_identity: "x" }), "approval_failed"],
])("nobody gets control when %s", async (_, prepare, reason) => {
  const computers = await twoComputers();
  const { controller, ui, done, events, states } = computers;
  prepare(computers);
  void controller.request();
  await pass(4000);
  controller.send({ ...CLICK, down: true });
  await pass(100);
  // Inputs are recorded without an op, so the filter leaves exactly what would have moved the
  // mouse or pressed a key. The host's own requests to the helper are allowed.
  expect([states.includes("active"), done.filter((step) => !("op" in step))]).toEqual([false, []]);
  expect(events).toEqual(reason ? [{ kind: "state", state: "unavailable", reason }] : []);
  expect(ui.confirm.mock.calls.length).toBeLessThanOrEqual(1);
});

test.each<[string, (computers: Awaited<ReturnType<typeof twoComputers>>) => unknown]>([
  ["the screen is no longer shared", ({ host }) => host.stop("sharing_stopped")],
  ["the colleague takes the request back", ({ controller }) => controller.stop()],
])("the question goes away when %s", async (_, end) => {
  const computers = await twoComputers();
  const { controller, ui, calls } = computers;
  // Stands for a user who has not answered yet: the question stays open until its signal aborts,
  // then resolves to false.
  ui.confirm.mockImplementation(
    (_session, signal) => new Promise((resolve) => signal.addEventListener("abort", () => resolve(false))),
  );
  void controller.request();
  await pass(3000);
  const signal = ui.confirm.mock.lastCall?.[1];
  expect(signal?.aborted).toBe(false);
  await end(computers);
  await pass(2000);
  // The false that comes from the aborted question is no refusal by the user, so no plain "deny"
  // may go to the server.
  expect([signal?.aborted, calls.includes("deny")]).toEqual([true, false]);
});

/**
 * Runs act while the question is open and then agrees, so the change falls between the host's
 * asking and its getting the consent.
 */
function onConsent(ui: { confirm: ReturnType<typeof vi.fn> }, act: () => unknown) {
  ui.confirm.mockImplementation(async () => {
    await act();
    return true;
  });
}

describe("a packet", () => {
  // Catches the packets of a press and its release without delivering them. The closed room still
  // records what is sent, and it opens again after 50 ms, long before the silence could end
  // control. The result is plain number arrays, the press first.
  const press = async ({ controller, room }: Computers) => {
    room.isOpen = false;
    room.packets.length = 0;
    controller.send({ ...CLICK, down: true });
    controller.send({ ...CLICK, down: false });
    await pass(50);
    room.isOpen = true;
    return room.packets.map((packet) => [...packet]);
  };

  test("of a third participant does nothing, and one that comes twice counts once", async () => {
    const computers = await controlled();
    const { host, done, events } = computers;
    const [down = [], up] = await press(computers);
    await host.receive("boris:laptop", down);
    expect(done).toEqual([]);
    // The press comes twice and the release once, yet the helper must see one of each.
    for (const packet of [down, down, up]) await host.receive(CONTROLLER, packet);
    expect(done).toMatchObject([{ down: true }, { down: false }]);
    // A stop would carry a reason, so its absence shows that neither the stranger's packet nor the
    // repeated one ended control.
    expect(events.some(({ kind, ...event }) => kind === "state" && "reason" in event)).toBe(false);
  });

  // The first row delivers the release without the press before it. The second flips the lowest
  // bit of the tenth byte from the end and leaves the length as it was.
  test.each<[string, (packets: number[][]) => number[] | undefined]>([
    ["out of order", ([, up]) => up],
    ["that was altered", ([down = []]) => down.with(-10, (down.at(-10) ?? 0) ^ 1)],
  ])("%s ends control, and does nothing", async (_, choose) => {
    const computers = await controlled();
    await computers.host.receive(CONTROLLER, choose(await press(computers)));
    await pass();
    // The stop is the only thing asked of the helper, so the refused packet was never carried out
    // as input.
    expect(computers.done).toEqual([{ op: "stop" }]);
    expect(computers.events.at(-1)).toEqual({ kind: "state", state: "stopped", reason: "invalid_input" });
  });

  test("with a move from before a click does not drag what was clicked", async () => {
    const { controller, done } = await controlled();
    controller.send({ type: "move", x: 0.1, y: 0.1 });
    controller.send({ ...CLICK, down: true });
    await pass(100);
    controller.send({ type: "move", x: 0.2, y: 0.2 });
    await pass(100);
    // The click brings its own position, 0.5 and 0.5, so the move to 0.1 is no longer needed.
    // Carried out after the press, it would drag from there; only the later move to 0.2 may
    // follow.
    expect(done).toMatchObject([{ type: "button" }, { type: "move", x: 0.2 }]);
  });

  test("that was held back for three seconds ends control, and does nothing", async () => {
    const computers = await controlled();
    const [down] = await press(computers);
    // Heartbeats go on, so that only the age of the press speaks against it.
    vi.spyOn(performance, "now").mockReturnValue(performance.now() + 3000);
    await computers.host.receive(CONTROLLER, down);
    await pass();
    expect(computers.done).toEqual([{ op: "stop" }]);
  });
});
