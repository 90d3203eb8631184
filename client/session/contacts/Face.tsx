import { Avatar } from "../../core/avatars/Avatar.tsx";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import { personPhotoPath } from "../../core/media/personPhoto.ts";
import { useSlice } from "../../runtime/context.ts";
import { sessionState } from "../sessionState.ts";

/** Of somebody whose record doesn't tell whether there is a photo. */
export function Face({ userId, name }: { userId: string | undefined; name: string }) {
  const token = useSlice(sessionState, ({ session }) => session?.accessToken);
  return <Avatar kind="dm" title={name} src={userId && mediaUrl(personPhotoPath(userId), token)} loading="lazy" />;
}
