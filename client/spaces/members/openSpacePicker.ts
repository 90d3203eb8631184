import { pickFor } from "../../chats/picker/memberSelection.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";

/** For the space itself, or for one of its groups. */
export function openSpacePicker(app: AppRuntime, spaceId: string, conversationId?: string): void {
  pickFor(app, conversationId ?? spaceId);
  app.do.navigation.openDetailsPanel(
    conversationId
      ? { type: "space-group-add-members", spaceId, conversationId }
      : { type: "space-add-members", spaceId },
  );
}
