import { mediaUrl, withAvatarVersion } from "../core/media/mediaUrl.ts";
import { useSliceShallow } from "../runtime/context.ts";
import { sessionState } from "./sessionState.ts";

/** The own name and photo as they are saved. */
export function useOwnIdentity(): { displayName: string; photoSrc: string | undefined } {
  return useSliceShallow(sessionState, ({ session }) => {
    const { display_name, first_name = "", last_name = "", avatar_url, avatar_version } = session?.user ?? {};
    return {
      displayName: display_name || `${first_name} ${last_name}`.trim() || "Пользователь",
      photoSrc: mediaUrl(withAvatarVersion(avatar_url, avatar_version), session?.accessToken),
    };
  });
}
