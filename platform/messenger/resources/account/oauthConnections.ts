/*
 * Lists a user's OAuth connections, shows one with its usage, and revokes one. Every lookup starts
 * from the caller's own list, so the id of somebody else's connection gives the same 404 as an
 * unknown one. Revoking writes into the kept objects, which is why later reads show it.
 */
import type { OAuthConnectionDetails } from "../../../../client/records/account.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { sampleConnections } from "../../sample/sampleConnections.ts";

const PATH = "/v1/profile/me/oauth-connections";

export function oauthConnections(messenger: Messenger): void {
  const byUser = messenger.keep("oauthConnections", () => sampleConnections(Date.now()));

  function namedConnection({ user, param }: SignedRequest): OAuthConnectionDetails {
    const connection = byUser.get(user.id)?.find(({ id }) => id === param("id"));
    if (!connection) throw new Refusal(404, "connection_not_found", "Подключение не найдено.");
    return connection;
  }

  messenger.route(`GET ${PATH}`, ({ user }) => ({ connections: (byUser.get(user.id) ?? []).map(summaryRecord) }));

  messenger.route(`GET ${PATH}/:id`, (request) => {
    const connection = namedConnection(request);
    return { ...summaryRecord(connection), usage: connection.usage };
  });

  // It stays in the list, so that its owner sees what became of it.
  messenger.route(`DELETE ${PATH}/:id`, (request) => {
    const connection = namedConnection(request);
    // The usage entries are revoked along with the connection, which brings its usage_count to 0.
    for (const revoked of [connection, ...(connection.usage ?? [])]) revoked.status = "revoked";
  });
}

/**
 * Takes usage out of the record and puts a count in its place: three entries of which one is
 * revoked give 2. No usage at all counts as 0.
 */
function summaryRecord({ usage = [], ...connection }: OAuthConnectionDetails) {
  return { ...connection, usage_count: usage.filter(({ status }) => status !== "revoked").length };
}
