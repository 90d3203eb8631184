import { useMemo } from "react";
import { userAvatarSrc } from "../../../conversations/display/conversationAvatars.ts";
import { useUserFacts } from "../../../conversations/display/userFacts.ts";
import { switcherKey, useRailArrangement } from "../../../conversations/folders/railArrangement.ts";
import { useUnreadTotals } from "../../../conversations/list/listViews.ts";
import { readStoredJson, writeStored } from "../../../core/storage/webStorage.ts";
import { navigation, type SidebarScope } from "../../../frame/navigation/navigationState.ts";
import { showAlert } from "../../../look/overlays/questions.tsx";
import { countOf } from "../../../look/plural.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { defineSlice } from "../../../runtime/slice.ts";
import { loginSignal } from "../../../session/login.ts";
import {
  parseSpaceSwitcherState,
  recordRecentSpace,
  spaceSwitcherShortcuts,
  togglePinnedSpace,
  type SpaceSwitcherState,
} from "./switcherRules.ts";

export interface PhoneDestination extends SidebarScope {
  readonly key: string;
  readonly title: string;
  readonly subtitle: string;
  readonly avatarUrl?: string;
  readonly unreadCount: number;
  readonly parentSpaceId?: string;
}

export type Destinations = ReturnType<typeof useDestinations>;

/** Empty until the user chooses or pins something: the stored state holds till then. */
const switcher = defineSlice("phoneDestinations", "account", () => ({ changed: null as SpaceSwitcherState | null }));

const phoneDestinationsKey = (userId: string) => `velmo.chat.destinations.v1:${userId}`;

/** The spaces and folders that a phone can narrow its list to, and which of them the user keeps at hand. */
export function useDestinations() {
  const app = useApp();
  const destinations = usePhoneDestinations();
  const storageKey = phoneDestinationsKey(useUserFacts().userId);
  const stored = useMemo(() => parseSpaceSwitcherState(readStoredJson(storageKey)), [storageKey]);
  // Kept whole: before the spaces and folders have loaded, all of its keys look like ones that are gone.
  const state = useSlice(switcher, (held) => held.changed) ?? stored;
  const keys = destinations.map(({ key }) => key);
  const existing = parseSpaceSwitcherState(state, keys);
  const selectedKey = useSlice(navigation, ({ sidebarScope }) => (sidebarScope ? switcherKey(sidebarScope) : ""));

  function save(changed: SpaceSwitcherState) {
    app.slice(switcher).set({ changed });
    writeStored(storageKey, JSON.stringify(changed));
  }

  return {
    destinations,
    selectedKey,
    pinnedKeys: existing.pinnedKeys,
    shortcuts: spaceSwitcherShortcuts(selectedKey, existing, keys).flatMap(
      (key) => destinations[keys.indexOf(key)] ?? [],
    ),
    selectDestination({ kind, id, key }: PhoneDestination) {
      save(recordRecentSpace(state, key));
      app.do.navigation.selectSidebarScope({ kind, id });
    },
    toggleDestinationPin(key: string) {
      // The pin of something that is gone gives up its place only when the place is needed.
      const whole = togglePinnedSpace(state, key);
      const toggled = whole.outcome === "limit" ? togglePinnedSpace(existing, key) : whole;
      if (toggled.outcome !== "limit") save(toggled.state);
      else void showAlert({ title: "Сначала открепите другой элемент", signal: loginSignal(app) });
    },
  };
}

function usePhoneDestinations(): PhoneDestination[] {
  const me = useUserFacts();
  const { spaces, folders, foldersOf } = useRailArrangement();
  const { bySpace, byFolder } = useUnreadTotals();
  const place = (kind: SidebarScope["kind"], id: string) => ({ kind, id, key: switcherKey({ kind, id }) });
  return [
    ...spaces.flatMap((space) => [
      {
        ...place("space", space.id),
        title: space.title,
        subtitle: countOf(foldersOf(space.id).length, ["папка", "папки", "папок"]),
        avatarUrl: userAvatarSrc(space, me),
        unreadCount: bySpace[space.id] ?? 0,
      },
      ...foldersOf(space.id).map(({ id, title }) => ({
        ...place("spaceFolder", id),
        title,
        subtitle: space.title,
        unreadCount: byFolder[id] ?? 0,
        parentSpaceId: space.id,
      })),
    ]),
    ...folders.map(({ id, title }) => ({
      ...place("folder", id),
      title,
      subtitle: "Личная папка",
      unreadCount: byFolder[id] ?? 0,
    })),
  ];
}
