import { isRecord } from "../../../../shared/untrusted.ts";

/** Which spaces and folders a phone offers beside its filters, by their rail keys. */
export interface SpaceSwitcherState {
  readonly version: 1;
  readonly pinnedKeys: readonly string[];
  /** Never a pinned one. */
  readonly recentKeys: readonly string[];
}

const SHORTCUT_LIMIT = 3;
const PIN_LIMIT = 3;
const RECENT_LIMIT = 10;
const KEY = /^(space|folder|spaceFolder):./;

/** With `availableKeys`, it also drops what no longer exists. */
export function parseSpaceSwitcherState(value: unknown, availableKeys?: readonly string[]): SpaceSwitcherState {
  const stored = isRecord(value) && value.version === 1 ? value : {};
  const isKnown = (key: unknown) => typeof key === "string" && KEY.test(key) && (availableKeys?.includes(key) ?? true);
  const keysIn = (list: unknown) => [...new Set<string>(Array.isArray(list) ? list.filter(isKnown) : [])];
  const pinnedKeys = keysIn(stored.pinnedKeys).slice(0, PIN_LIMIT);
  const recentKeys = keysIn(stored.recentKeys).filter((key) => !pinnedKeys.includes(key));
  return { version: 1, pinnedKeys, recentKeys: recentKeys.slice(0, RECENT_LIMIT) };
}

export function recordRecentSpace(state: SpaceSwitcherState, key: string): SpaceSwitcherState {
  return parseSpaceSwitcherState({ ...state, recentKeys: [key, ...state.recentKeys] });
}

export function togglePinnedSpace(state: SpaceSwitcherState, key: string) {
  const { pinnedKeys } = state;
  const withPins = (keys: string[]) => parseSpaceSwitcherState({ ...state, pinnedKeys: keys });
  if (pinnedKeys.includes(key)) {
    return { outcome: "unpinned", state: withPins(pinnedKeys.filter((other) => other !== key)) } as const;
  }
  if (pinnedKeys.length >= PIN_LIMIT) return { outcome: "limit", state } as const;
  return { outcome: "pinned", state: withPins([key, ...pinnedKeys]) } as const;
}

/** The current one, then pinned, recent and any others. */
export function spaceSwitcherShortcuts(
  activeKey: string,
  { pinnedKeys, recentKeys }: SpaceSwitcherState,
  availableKeys: readonly string[],
): string[] {
  const wanted = new Set([activeKey, ...pinnedKeys, ...recentKeys, ...availableKeys]);
  return [...wanted].filter((key) => availableKeys.includes(key)).slice(0, SHORTCUT_LIMIT);
}
