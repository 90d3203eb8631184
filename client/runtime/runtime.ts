import { createStore } from "zustand/vanilla";
import { createEffectRunner, type EffectOf } from "./effects.ts";
import type { Lifetime, Slice, SliceKey } from "./slice.ts";

/** What a user or an event can do, by subject. Each owner adds its own by declaration merging. */
export interface Handlers {}

/** What a folder tells those above it, by name, each with its fields. The teller adds it by declaration merging. */
export interface Announcements {}

/** Something that has to run because its inputs changed. */
export type Effect = EffectOf<AppRuntime>;

/** What one subject brings to the application. The shell adds its own fields (events, pages, dialogs) by merging. */
export interface Feature {
  readonly handlers?: { [K in keyof Handlers]?: (app: AppRuntime) => Handlers[K] };
  readonly effects?: readonly Effect[];
  readonly hears?: { readonly [K in keyof Announcements]?: (app: AppRuntime, news: Announcements[K]) => void };
}

export interface AccountScope {
  readonly userId: string;
  /** Aborts while the account's slices still hold their values: the last chance to save something. */
  readonly signal: AbortSignal;
}

/** Describes a long-lived value that no view draws: counters, timers, caches, trackers. */
export interface ResourceKey<T> {
  readonly name: string;
  readonly lifetime: Lifetime;
  create(app: AppRuntime): T;
}

export interface AppRuntime {
  readonly features: readonly Feature[];
  readonly do: Handlers;
  /** For a feature whose code has come later. Its effects run after all earlier ones. */
  add(feature: Feature): void;
  slice<T extends object>(key: SliceKey<T>): Slice<T>;
  /** Made at first use. An account's resource is replaced with the account, so ask for it anew each time. */
  resource<T>(key: ResourceKey<T>): T;
  readonly account: AccountScope | null;
  /** Keeps the scope for the same person; for another one, ends the old scope first. */
  beginAccount(userId: string): void;
  endAccount(): void;
  /** For server events: `get()` changes at once, views and effects hear of it together, at most ten times a second. */
  quietly(run: () => void): void;
  /** Whether effects run: between `start` and `stop`. State outlives a stop, and a later start runs all effects anew. */
  readonly running: boolean;
  start(): void;
  stop(): void;
  /** For a view that has just rendered and is slow to paint: what the effects fetch is on its way meanwhile. */
  hurryEffects(): void;
}

const QUIET_SPACING_MS = 100;

/* @__NO_SIDE_EFFECTS__ */
export function defineResource<T>(name: string, lifetime: Lifetime, create: (app: AppRuntime) => T): ResourceKey<T> {
  return { name, lifetime, create };
}

export function createAppRuntime(atStart: readonly Feature[]): AppRuntime {
  const features: Feature[] = [];
  const allEffects: Effect[] = [];
  const slices = new Map<object, unknown>();
  const resources = { device: new Map<object, unknown>(), account: new Map<object, unknown>() };
  const accountResets: (() => void)[] = [];
  const handlers: Record<string, unknown> = {};
  let account: { scope: AccountScope; abort: AbortController } | null = null;

  const untold = new Set<() => void>();
  let quiet = false;
  let quietTimer: ReturnType<typeof setTimeout> | undefined;
  let quietToldAt = -Infinity;

  function tellAll() {
    clearTimeout(quietTimer);
    quietTimer = undefined;
    for (const tell of untold) tell();
  }

  function tellSoon() {
    quietTimer ??= setTimeout(
      () => {
        quietToldAt = performance.now();
        tellAll();
      },
      Math.max(quietToldAt + QUIET_SPACING_MS - performance.now(), 0),
    );
  }

  function createSlice<T extends object>(key: SliceKey<T>): Slice<T> {
    const store = createStore<T>(key.initial);
    store.subscribe(effects.schedulePass);
    let now = store.getState();
    const tell = () => {
      untold.delete(tell);
      store.setState(now, true);
    };
    if (key.lifetime === "account") {
      accountResets.push(() => {
        now = key.initial();
        untold.add(tell);
      });
    }
    return {
      store,
      get: () => now,
      set(change) {
        const fields = typeof change === "function" ? change(now) : change;
        if ((Object.keys(fields) as (keyof T)[]).every((name) => Object.is(fields[name], now[name]))) return;
        now = { ...now, ...fields };
        untold.add(tell);
        if (quiet) tellSoon();
        else tellAll();
      },
    };
  }

  const app: AppRuntime = {
    features,
    do: handlers as unknown as Handlers,
    add(feature) {
      features.push(feature);
      allEffects.push(...(feature.effects ?? []));
      for (const [subject, make] of Object.entries(feature.handlers ?? {})) {
        if (subject in handlers) throw new Error(`Two features bring the handlers "${subject}"`);
        handlers[subject] = (make as (app: AppRuntime) => unknown)(app);
      }
      effects.schedulePass();
    },
    slice<T extends object>(key: SliceKey<T>) {
      if (!slices.has(key)) slices.set(key, createSlice(key));
      return slices.get(key) as Slice<T>;
    },
    resource<T>(key: ResourceKey<T>) {
      const held = resources[key.lifetime];
      if (!held.has(key)) held.set(key, key.create(app));
      return held.get(key) as T;
    },
    get account() {
      return account?.scope ?? null;
    },
    beginAccount(userId) {
      if (account?.scope.userId === userId) return;
      app.endAccount();
      const abort = new AbortController();
      account = { scope: { userId, signal: abort.signal }, abort };
    },
    endAccount() {
      account?.abort.abort();
      account = null;
      resources.account.clear();
      for (const reset of accountResets) reset();
      tellAll();
      effects.schedulePass();
    },
    quietly(run) {
      const outer = quiet;
      quiet = true;
      try {
        run();
      } finally {
        quiet = outer;
      }
    },
    get running() {
      return effects.isRunning();
    },
    start: () => effects.start(),
    stop: () => effects.stop(),
    hurryEffects: () => effects.hurry(),
  };

  const effects = createEffectRunner(app, allEffects);
  for (const feature of atStart) app.add(feature);
  return app;
}
