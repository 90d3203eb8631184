import { defineSlice } from "../../runtime/slice.ts";

/** What lies below a details page, which covers either while `detailsPanel` is set. */
export type PhonePane = "list" | "thread";
export type SidebarFilter = "all" | "dm" | "group" | "channel" | "threads" | "calls";
export type SidePage = "discovery" | "invites";

export interface SidebarScope {
  readonly kind: "space" | "spaceFolder" | "folder";
  readonly id: string;
}

/** What the chat list is narrowed to. */
export interface ListPart {
  readonly sidebarFilter: SidebarFilter;
  readonly sidebarScope: SidebarScope | null;
}

/** The pages of the details pane by type, each with its fields. A page's owner adds it by declaration merging. */
export interface DetailsPanels {}

export type DetailsPanelType = keyof DetailsPanels;
export type DetailsPanel<T extends DetailsPanelType = DetailsPanelType> = {
  [K in T]: { readonly type: K } & DetailsPanels[K];
}[T];

/** The dialogs of `showDialog` by type, each with its fields. A dialog's owner adds it by declaration merging. */
export interface Dialogs {}

export type DialogType = keyof Dialogs;
export type OpenDialog<T extends DialogType = DialogType> = { [K in T]: { readonly type: K } & Dialogs[K] }[T];

/** Where the user is, apart from the open conversation. */
export const navigation = defineSlice("navigation", "account", () => ({
  phonePane: "list" as PhonePane,
  sidebarFilter: "all" as SidebarFilter,
  sidebarScope: null as SidebarScope | null,
  /** Closes by itself when the user goes elsewhere, which a `dialog` does not. */
  sidePage: null as SidePage | null,
  detailsPanel: null as DetailsPanel | null,
  dialog: null as OpenDialog | null,
  sidebarQuery: "",
}));

/** A conversation or message named by a link, waiting for the chat list. It survives the sign-in that it may need. */
export const linkTarget = defineSlice("linkTarget", "device", () => ({
  linkConversationId: "",
  linkMessageId: "",
  /** Set when the link leads into the discussion of that message. */
  linkDiscussion: null as { readonly commentId?: string } | null,
  linkNavigationIntent: 0,
}));
