/*
 * Describes this server to clients that have no session yet, and accepts desktop lifecycle events
 * with a bare 202 without reading them.
 */
import { pairingOrigin } from "../../accounts/pairings.ts";
import { PROVIDER_RECORDS } from "../../corporate/directory.ts";
import { Reply } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";

/** What a client asks or reports before anyone has signed in. */
export function discovery(messenger: Messenger): void {
  // Built on each request, so title and sign-on policy follow their current values, and the
  // pairing origin follows the address the client used.
  messenger.publicRoute("GET /.well-known/velmo", ({ origin }) => ({
    schema_version: 1,
    api_version: 1,
    instance_id: messenger.organisation.instanceId,
    display_name: messenger.organisation.title,
    pairing_origin: pairingOrigin(origin),
    auth: {
      methods: ["phone_otp", "authenticator", "oidc", "qr"],
      sso_policy: messenger.settings.ssoPolicy,
      providers: PROVIDER_RECORDS,
      phone_attachment: true,
    },
    push: { mode: "none" },
  }));

  messenger.publicRoute("POST /v1/desktop/lifecycle-events", () => new Reply(202));
}
