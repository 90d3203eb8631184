import type { StoreApi } from "zustand/vanilla";

/** "device" values stay; "account" values start afresh when the person at the computer changes. */
export type Lifetime = "device" | "account";

/** Describes a slice; `app.slice(key)` gives the slice itself. */
export interface SliceKey<T extends object> {
  readonly name: string;
  readonly lifetime: Lifetime;
  initial(): T;
}

/** A small store for one subject. */
export interface Slice<T extends object> {
  /** What views have been told. During a burst of server events it is up to 100 ms behind `get()`. */
  readonly store: StoreApi<T>;
  /** Always current, so asynchronous code never keeps a copy. */
  get(): T;
  /** Merges fields. A change that leaves every field as it is tells nobody. */
  set(change: Partial<T> | ((held: T) => Partial<T>)): void;
}

// A bundler leaves out a slice that nobody uses.
/* @__NO_SIDE_EFFECTS__ */
export function defineSlice<T extends object>(name: string, lifetime: Lifetime, initial: () => T): SliceKey<T> {
  return { name, lifetime, initial };
}
