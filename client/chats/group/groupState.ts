import type { SpacePagePlace } from "../../conversations/opening/returnContext.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { GroupDetails } from "../../records/conversationDetails.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

export type SpaceVisibility = "public" | "private";

/** The group or channel whose page is open. */
export const groupDetailsState = defineSlice("groupDetails", "account", () => ({
  groupDetails: null as GroupDetails | null,
}));

/** The group or channel that is being made. Its members are in `memberSelection`. */
export const newGroupForm = defineSlice("newGroupForm", "account", () => ({
  /** Fixed at the start, so that the group goes where its pages said it would. */
  newGroupSpaceId: undefined as string | undefined,
  newGroupFolder: undefined as { readonly id: string; readonly title: string } | undefined,
  /** Where the first step leads back to, when it was begun on a space's page. */
  returnToSpaceDetails: null as SpacePagePlace | null,
  newGroupIsChannel: false,
  newGroupVisibility: "private" as SpaceVisibility,
  newGroupTitle: "",
  newGroupAvatarDraft: null as File | null,
}));

/** Asks the pane: the details outlive a page that another has replaced. */
export function shownGroupId(app: AppRuntime): string | undefined {
  const panel = app.slice(navigation).get().detailsPanel;
  return panel?.type === "group-details" || panel?.type === "group-add-members" ? panel.conversationId : undefined;
}

/** The list always takes the answer, the page only while it still shows that group. */
export function storeGroupDetails(app: AppRuntime, details: GroupDetails, upsert: (chat: ConversationSummary) => void) {
  const { conversation, members, member_count = members?.length } = details;
  // A group that the user only manages is no chat of theirs.
  if (!conversation.management_only) upsert({ ...conversation, member_count });
  if (shownGroupId(app) === conversation.id) app.slice(groupDetailsState).set({ groupDetails: details });
}
