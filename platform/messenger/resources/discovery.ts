import { Reply } from "../http/replies.ts";
import type { Messenger } from "../messenger.ts";

/** What a client asks or reports before anyone has signed in. */
export function discovery(messenger: Messenger): void {
  messenger.publicRoute("GET /.well-known/velmo", () => ({
    schema_version: 1,
    api_version: 1,
    instance_id: messenger.organisation.instanceId,
    display_name: messenger.organisation.title,
    auth: { methods: ["phone_otp", "authenticator"], sso_policy: "optional" },
    push: { mode: "none" },
  }));

  messenger.publicRoute("POST /v1/desktop/lifecycle-events", () => new Reply(202));
}
