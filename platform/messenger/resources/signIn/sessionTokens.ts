import { endSession, refreshSession, sessionByRefreshToken } from "../../accounts/sessions.ts";
import type { Messenger } from "../../messenger.ts";

export function sessionTokens(messenger: Messenger): void {
  messenger.publicRoute("POST /v1/auth/refresh", ({ body }) => refreshSession(messenger, body.text("refresh_token")));

  messenger.publicRoute("POST /v1/auth/logout", ({ body }) => {
    const session = sessionByRefreshToken(messenger, body.text("refresh_token"));
    if (session) endSession(messenger, session);
  });
}
