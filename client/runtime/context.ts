import { createContext, use } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import type { AppRuntime } from "./runtime.ts";
import type { SliceKey } from "./slice.ts";

export const AppContext = createContext<AppRuntime | null>(null);

export function useApp(): AppRuntime {
  const app = use(AppContext);
  if (!app) throw new Error("The view stands outside of an AppContext");
  return app;
}

/** Redraws when the selected value changes. The selector must return something that the slice holds, or a primitive. */
export function useSlice<T extends object, V>(key: SliceKey<T>, select: (state: T) => V): V {
  return useStore(useApp().slice(key).store, select);
}

/** For selectors that build a small record or list: redraws when one of its members changes. */
export function useSliceShallow<T extends object, V>(key: SliceKey<T>, select: (state: T) => V): V {
  return useSlice(key, useShallow(select));
}
