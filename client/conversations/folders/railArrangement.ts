import { useMemo } from "react";
import { isRecord } from "../../../shared/untrusted.ts";
import { readStoredJson, writeStored } from "../../core/storage/webStorage.ts";
import type { SidebarScope } from "../../frame/navigation/navigationState.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentUserId } from "../../session/login.ts";
import { spaceList } from "../list/conversationList.ts";
import { personalFolders } from "./personalFolders.ts";
import { spaceFolders } from "../spaceFolders/spaceFolders.ts";

/** The user's own order, kept on this device. The compact rail has one list of keys, the expanded one lists of ids. */
export interface RailOrderState {
  readonly items: readonly string[];
  readonly spaces: readonly string[];
  readonly folders: readonly string[];
  readonly spaceFoldersBySpace: Readonly<Record<string, unknown>>;
}

/** Empty until the user moves something: the stored order holds till then. */
export const railOrder = defineSlice("railOrder", "account", () => ({ changed: null as RailOrderState | null }));

const railOrderKey = (userId: string) => `velmo.chat.rail-order.v1:${userId}`;

export function saveRailOrder(app: AppRuntime, changed: RailOrderState): void {
  app.slice(railOrder).set({ changed });
  writeStored(railOrderKey(currentUserId(app)), JSON.stringify(changed));
}

export const switcherKey = ({ kind, id }: SidebarScope) => `${kind}:${id}`;

/** The spaces, their folders and the personal folders, each in the user's order. */
export function useRailArrangement() {
  const userId = currentUserId(useApp());
  const stored = useMemo(() => readRailOrderState(userId), [userId]);
  const order = useSlice(railOrder, (state) => state.changed) ?? stored;
  const spaces = useSlice(spaceList, (list) => list.spaces);
  const folders = useSlice(personalFolders, (state) => state.folders);
  const shared = useSlice(spaceFolders, (state) => state.folders);
  return {
    order,
    foldersOf: (spaceId: string) =>
      applyStoredOrder(
        shared.filter((folder) => folder.spaceId === spaceId),
        keysIn(order.spaceFoldersBySpace[spaceId]),
        ({ id }) => id,
      ),
    spaces: applyStoredOrder(spaces, order.spaces, ({ id }) => id),
    folders: applyStoredOrder(folders, order.folders, ({ id }) => id),
  };
}

/** Those that the order names come first; newer ones follow as they are. */
export function applyStoredOrder<T>(items: readonly T[], order: readonly string[], keyOf: (item: T) => string): T[] {
  const placeOf = (item: T) => order.indexOf(keyOf(item)) + 1 || order.length + 1;
  return items.toSorted((a, b) => placeOf(a) - placeOf(b));
}

export function readRailOrderState(userId: string): RailOrderState {
  const stored = readStoredJson(railOrderKey(userId));
  const { items, spaces, folders, spaceFoldersBySpace } = isRecord(stored) ? stored : {};
  return {
    items: keysIn(items),
    spaces: keysIn(spaces),
    folders: keysIn(folders),
    spaceFoldersBySpace: isRecord(spaceFoldersBySpace) ? spaceFoldersBySpace : {},
  };
}

function keysIn(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((key) => typeof key === "string" && key.trim()) : [];
}
