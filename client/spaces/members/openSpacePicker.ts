import { clearMemberSelection } from "../../chats/picker/memberSelection.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";

/** For the space itself, or for one of its groups. */
export function openSpacePicker(app: AppRuntime, spaceId: string, conversationId?: string): void {
  const page = app.slice(navigation).get().detailsPanel;
  // Those who had no place on the tariff are still wanted. Who only has to be paid for joins with the payment.
  const hadNoPlace = page?.type === "space-details" && page.billingNotice === "tariff_user_limit_exceeded";
  if (!hadNoPlace || conversationId) clearMemberSelection(app);
  app.do.navigation.openDetailsPanel(
    conversationId
      ? { type: "space-group-add-members", spaceId, conversationId }
      : { type: "space-add-members", spaceId },
  );
}
