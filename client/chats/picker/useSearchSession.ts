import { sessionOwnerKey } from "../../core/tokens/accessToken.ts";
import { useSliceShallow } from "../../runtime/context.ts";
import { sessionState } from "../../session/sessionState.ts";

/** Who searches for people. The key outlives a renewal of the token, and the results with it. */
export function useSearchSession(): { token: string; sessionKey: string } {
  return useSliceShallow(sessionState, ({ session }) => ({
    token: session?.accessToken ?? "",
    sessionKey: session ? sessionOwnerKey(session, "userSearch") : "",
  }));
}
