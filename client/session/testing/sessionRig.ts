/*
 * Builds an app runtime around the session feature and replaces what it touches: `fetch`, the
 * page's globals, the timers and the clock. The session lives in the memory host when `desktop` is
 * set and in a map behind `localStorage` otherwise, and `store` and `stored` hide the difference.
 * A test puts a session in place, calls `start`, and then moves on with `settle` or `passTime`.
 * Cleanup is registered while the rig is built, so it must be created inside a running test.
 */
import { onTestFinished, vi } from "vitest";
import { setSessionRecoverySnapshot } from "../../core/recovery/sessionRecovery.ts";
import type { AuthSession } from "../../records/session.ts";
import { createAppRuntime, type Feature } from "../../runtime/runtime.ts";
import { createStatusHandlers } from "../../frame/status/statusHandlers.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { sessionFeature } from "../feature.ts";
import { clearStoredSession } from "../record/sessionStore.ts";
import { sessionState } from "../sessionState.ts";
import { createMemoryHost } from "./memoryHost.ts";
import { createScriptedServer } from "./scriptedServer.ts";

const SESSION_KEY = "velmo.auth.session";
const nextTurn = setImmediate;

/** The real session feature in Node, on fake clocks, between a scripted server and a page or host in memory. */
export function createSessionRig({ desktop = false, features = [] as readonly Feature[] } = {}) {
  const server = createScriptedServer();
  const host = createMemoryHost();
  const storage = new Map<string, string>();
  const page = Object.assign(new EventTarget(), { velmoDesktop: desktop ? host.bridge : undefined });
  // `setImmediate` is not in the list and stays real, because `settle` needs turns of the event
  // loop that pass without the fake clock moving.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date", "performance"] });
  // The page and `fetch` are stubbed before the runtime is created, so features already find them
  // while they are being set up.
  stubPage(page, storage);
  vi.stubGlobal("fetch", server.fetch);

  /** Whose local data the session has had deleted. */
  const forgotten: string[] = [];
  const surroundings: Feature = {
    handlers: { status: createStatusHandlers },
    forgetUser: (_app, userId) => forgotten.push(userId),
  };
  const app = createAppRuntime([sessionFeature, surroundings, ...features]);

  onTestFinished(() => {
    app.stop();
    // Lifted before the session is cleared, so that a test which made the host refuse writes does
    // not block the clearing. The globals are restored last, and the steps before still meet the
    // rig's page.
    host.refusesWrite = false;
    setSessionRecoverySnapshot(null);
    clearStoredSession();
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });

  function store(session: AuthSession | null) {
    if (desktop) host.session = session;
    else if (session) storage.set(SESSION_KEY, JSON.stringify(session));
    else storage.delete(SESSION_KEY);
  }

  return {
    app,
    server,
    host,
    storage,
    forgotten,
    state: () => ({ ...app.slice(sessionState).get(), ...app.slice(statusLine).get() }),
    stored: (): AuthSession | null => (desktop ? host.session : JSON.parse(storage.get(SESSION_KEY) ?? "null")),

    async start(stored: AuthSession | null = null) {
      if (stored) store(stored);
      app.start();
      await settle();
    },

    async otherWindowStores(session: AuthSession | null, { announced = true } = {}) {
      store(session);
      // Browsers send `storage` events only to the other windows, so a write made here has to be
      // announced by hand. With `announced` false the stored session changes and the app hears
      // nothing.
      if (announced) page.dispatchEvent(Object.assign(new Event("storage"), { key: SESSION_KEY }));
      await settle();
    },
  };
}

/** Lets every answer and effect run that waits for no timer. Nothing here does real I/O, so turns are all it takes. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 20; turn++) await new Promise((resolve) => nextTurn(resolve));
}

export async function passTime(milliseconds: number): Promise<void> {
  // Moving the clock fires the timers that are due, and `settle` then lets the requests and
  // effects they started run to their end.
  await vi.advanceTimersByTimeAsync(milliseconds);
  await settle();
}

function stubPage(page: EventTarget & { velmoDesktop: unknown }, storage: Map<string, string>) {
  const root = { dataset: {}, style: {} };
  const pageStorage = {
    // Web Storage gives null for a missing key where a `Map` gives undefined.
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => storage.set(key, value),
    removeItem: (key: string) => storage.delete(key),
  };
  const globals = {
    window: page,
    velmoDesktop: page.velmoDesktop,
    navigator: {},
    location: new URL("https://velmo.example/"),
    document: Object.assign(new EventTarget(), { documentElement: root, visibilityState: "visible" }),
    matchMedia: () => Object.assign(new EventTarget(), { matches: false }),
    localStorage: pageStorage,
    sessionStorage: pageStorage,
  };
  for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value);
}
