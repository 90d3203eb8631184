import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { personPhotoSrc } from "../../core/media/personPhoto.ts";
import type { SpaceMember } from "../../records/space.ts";

export function FaceOf({ name, user }: { name: string; user: SpaceMember["user"] }) {
  const { accessToken } = useUserFacts();
  return <Avatar kind="dm" title={name} src={user && personPhotoSrc(user, accessToken)} loading="lazy" />;
}
