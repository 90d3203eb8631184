/*
 * Holds a list of web origins for each space and serves the routes that read, add, switch and
 * delete them. Each route reaches its list through managedOrigins, which checks the caller's space
 * and rights first. It hands out the stored array itself, so the handlers change state in place.
 */
import { randomUUID } from "node:crypto";
import type { EmbedOrigin } from "../../../../client/records/space.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { sampleId } from "../../sample/facts.ts";
import { callerSpace, requireSpaceManager } from "../spaces/spaceRules.ts";

const ORIGINS = "/v1/spaces/:id/embed-origins";

/** The sites that may show a space in a frame. */
export function embedOrigins(messenger: Messenger): void {
  const bySpace = messenger.keep("embedOrigins", () => new Map([[BANK_SPACE_ID, sampleOrigins()]]));

  function managedOrigins(request: SignedRequest): EmbedOrigin[] {
    const space = callerSpace(messenger.organisation, request);
    requireSpaceManager(space, request.user.id);
    const origins = bySpace.get(space.id) ?? [];
    // A list made just now has to be stored too, or the first origin pushed by POST would land in
    // an array that nobody holds.
    bySpace.set(space.id, origins);
    return origins;
  }

  function managedOrigin(request: SignedRequest): EmbedOrigin {
    // The search stays within the caller's space, so an id from another space's list is answered
    // with 404.
    const found = managedOrigins(request).find(({ id }) => id === request.param("origin"));
    if (!found) throw new Refusal(404, "origin_not_found", "Этот origin уже удалён. Обновите страницу.");
    return found;
  }

  messenger.route(`GET ${ORIGINS}`, (request) => ({ origins: managedOrigins(request) }));

  /** One that is allowed already keeps its place, under its new label. */
  messenger.route(`POST ${ORIGINS}`, (request) => {
    const { body } = request;
    const origins = managedOrigins(request);
    // Brought to its normal form before the search, so that a host typed in capitals still matches
    // the entry held in small letters.
    const origin = exactOrigin(body.text("origin"));
    const settings = { label: body.text("label").trim(), enabled: body.flag("enabled") };
    const held = origins.find((other) => other.origin === origin);
    if (held) return Object.assign(held, settings);
    const added = { id: randomUUID(), origin, ...settings };
    origins.push(added);
    return added;
  });

  messenger.route(`PATCH ${ORIGINS}/:origin`, (request) =>
    Object.assign(managedOrigin(request), { enabled: request.body.flag("enabled") }),
  );

  messenger.route(`DELETE ${ORIGINS}/:origin`, (request) => {
    const origins = managedOrigins(request);
    // managedOrigin refuses an unknown id before anything is cut, and it returns the very object
    // that the array holds, so indexOf cannot give -1 here and remove the last entry.
    origins.splice(origins.indexOf(managedOrigin(request)), 1);
  });
}

function exactOrigin(text: string): string {
  const address = URL.parse(text);
  // The href of a bare origin is the origin plus one slash. A path such as /login, a query or a
  // user name makes the two differ and is refused. A default port is dropped by the parser, so
  // https with :443 passes and is stored without it.
  if (!address || !/^https?:$/.test(address.protocol) || `${address.origin}/` !== address.href) {
    throw new Refusal(400, "invalid_origin", "Нужен только протокол и домен, без пути.");
  }
  return address.origin;
}

function sampleOrigins(): EmbedOrigin[] {
  return [
    {
      id: sampleId("origin portal"),
      origin: "https://portal.severbank.example",
      label: "Портал сотрудника",
      enabled: true,
    },
    { id: sampleId("origin crm"), origin: "https://crm.severbank.example", label: "CRM отделений", enabled: false },
  ];
}
