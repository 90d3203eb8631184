import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useViewer } from "../../conversations/display/viewer.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import type { SpaceMember } from "../../records/space.ts";

export function FaceOf({ name, user }: { name: string; user: SpaceMember["user"] }) {
  return <Avatar kind="dm" title={name} src={userAvatarSrc(user ?? {}, useViewer())} />;
}
