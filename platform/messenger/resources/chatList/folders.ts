import { conversationRecord } from "../../chats/conversationRecord.ts";
import { listedSeats } from "../../chats/membership.ts";
import type { Messenger } from "../../messenger.ts";

export function folders(messenger: Messenger): void {
  const { organisation } = messenger;

  messenger.route("GET /v1/folders", ({ user }) => ({
    folders: user.folders.map(({ id, title, conversationIds }) => ({
      folder: { id, title },
      conversations: listedSeats(organisation, user, conversationIds).map((seat) =>
        conversationRecord(organisation, seat),
      ),
    })),
  }));
}
