import { useEffect, useState, type ComponentType } from "react";
import { useApp } from "../../runtime/context.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import type { ChatFacts } from "./ChatFacts.ts";

/** A chat with the menu that is open: that of its row, of its header, or of a group's page. */
export interface ChatPlace extends Pick<ChatFacts, "chat" | "conversationId"> {
  readonly place: ChatFacts["place"] | "page";
}

/** What a feature above adds to the menus of a chat, for items that have to ask or remember something. */
export interface AddedChatItems {
  isOffered(place: ChatPlace): boolean;
  /** Draws `MenuItem`s. */
  readonly Items: ComponentType<ChatPlace>;
}

declare module "../../runtime/runtime.ts" {
  interface Feature {
    /** Loaded with the first menu of a chat. */
    chatCommands?(): Promise<AddedChatItems>;
  }
}

const addedItems = defineResource("addedChatItems", "device", () => ({
  loaded: null as readonly AddedChatItems[] | null,
}));

/** Null for a moment, before the first menu: items that came later would push others under the pointer. */
export function useAddedChatItems(): readonly AddedChatItems[] | null {
  const app = useApp();
  const [items, setItems] = useState(app.resource(addedItems).loaded);
  useEffect(() => {
    if (!items) void loadItems(app).then(setItems);
  }, [app, items]);
  return items;
}

async function loadItems(app: AppRuntime): Promise<readonly AddedChatItems[]> {
  const loads = await Promise.allSettled(app.features.flatMap((feature) => feature.chatCommands?.() ?? []));
  const items = loads.flatMap((load) => (load.status === "fulfilled" ? [load.value] : []));
  // What could not be fetched is asked for again by the next menu.
  if (items.length === loads.length) app.resource(addedItems).loaded = items;
  else console.warn("[chats] items of the menu were not loaded");
  return items;
}
