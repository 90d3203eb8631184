import type { VirtualUser } from "../../../../client/records/agent.ts";
import type { Space } from "../../../../client/records/space.ts";
import { photoAddress } from "../../accounts/photos.ts";
import { personRecord, userById } from "../../accounts/users.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { listedSeats } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";

export function spaces(messenger: Messenger): void {
  const { organisation } = messenger;

  function callerSpace({ user, param }: SignedRequest, id = param("id")): StoredSpace {
    const space = organisation.spaces.get(id);
    if (!space?.roles.has(user.id)) throw new Refusal(404, "space_not_found", "Пространство не найдено.");
    return space;
  }

  messenger.route("GET /v1/spaces", ({ user }) => ({
    spaces: [...organisation.spaces.values()].filter(({ roles }) => roles.has(user.id)).map(spaceRecord),
  }));

  messenger.route("GET /v1/spaces/:id/members", (request) => {
    const space = callerSpace(request);
    return {
      space: spaceRecord(space),
      current_user_role: space.roles.get(request.user.id),
      members: [...space.roles].map(([id, role]) => ({
        user_id: id,
        role,
        joined_at: timeText(space.createdAt),
        user: personRecord(userById(organisation, id)),
      })),
    };
  });

  messenger.route("GET /v1/virtual-users", (request): { virtual_users: VirtualUser[] } => {
    const space = callerSpace(request, request.query.get("space_id") ?? "");
    const agents = [...space.roles.keys()].map((id) => userById(organisation, id)).filter((user) => user.isVirtual);
    return {
      virtual_users: agents.map((agent) => ({
        virtual_user: {
          user_id: agent.id,
          user: personRecord(agent),
          space_id: space.id,
          visibility_mode: "space_public",
          lifecycle_status: "active",
        },
      })),
    };
  });

  messenger.route("GET /v1/spaces/:id/folders", (request) => {
    const space = callerSpace(request);
    return {
      folders: space.folders.map(({ id, title, conversationIds }) => ({
        folder: { id, space_id: space.id, title, visibility: "all_space_members", hidden_from_all_chats: false },
        member_ids: [],
        conversations: listedSeats(organisation, request.user, conversationIds).map((seat) =>
          conversationRecord(organisation, seat),
        ),
        capabilities: { can_manage_settings: false, can_delete: false, service_managed: false },
      })),
    };
  });
}

function spaceRecord(space: StoredSpace): Space {
  return {
    id: space.id,
    title: space.title,
    description: space.description,
    avatar_url: photoAddress("spaces", space),
    avatar_version: space.photoVersion,
    owner_user_id: space.ownerId,
    public_service_enabled: false,
    billing_status: "active",
    created_at: timeText(space.createdAt),
    updated_at: timeText(space.createdAt),
  };
}
