/*
 * Derives the user's display name and photo address from the session, with a general word for a
 * missing name.
 */
import { mediaUrl, withAvatarVersion } from "../core/media/mediaUrl.ts";
import { personName } from "../records/user.ts";
import { useSliceShallow } from "../runtime/context.ts";
import { sessionState } from "./sessionState.ts";

/** The own name and photo as they are saved. */
export function useOwnIdentity(): { displayName: string; photoSrc: string | undefined } {
  // The selector builds a new object each time, so it needs the shallow comparison.
  return useSliceShallow(sessionState, ({ session }) => {
    const user = session?.user;
    return {
      displayName: personName(user) || "Пользователь",
      photoSrc: mediaUrl(withAvatarVersion(user?.avatar_url, user?.avatar_version), session?.accessToken),
    };
  });
}
