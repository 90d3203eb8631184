/*
 * Serves the skills and tool servers that agents of a space may use, and lets managers of the
 * space write their own. Reading joins the space's entries with the built-in ones. Writing goes
 * through one generic saver for both kinds, which checks the caller and the key, lets a reader
 * supplied per kind check the rest, and then stores and announces the entry. The map of libraries
 * is shared state, passed in and changed in place.
 */
import { randomUUID } from "node:crypto";
import type { AgentCapabilities, AgentSkill, McpServer } from "../../../../client/records/agent.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { requireSpaceManager } from "../spaces/spaceRules.ts";
import { SERVERS, SKILLS, TOOLS } from "./builtIn.ts";
import { announceAgents, askedSpace, knownIds, titleOf } from "./requests.ts";

/** What a space has written for its agents. */
export interface Library {
  skills: AgentSkill[];
  servers: McpServer[];
}

/** By space. */
export type Libraries = Map<string, Library>;

export type Offer = Required<Pick<AgentCapabilities, "skills" | "tools" | "mcp_servers">>;

/**
 * The space's own entries come before the built-in ones. A space that has written nothing is
 * missing from the map and gets the built-in ones alone.
 */
export function offerOf(libraries: Libraries, spaceId: string): Offer {
  const { skills = [], servers = [] } = libraries.get(spaceId) ?? {};
  return { skills: [...skills, ...SKILLS], tools: TOOLS, mcp_servers: [...servers, ...SERVERS] };
}

/** Skills and tool servers: every member reads them, owners and admins write them. */
export function library(messenger: Messenger, libraries: Libraries): void {
  // Registers the POST and PATCH routes of one kind of entry. The shelf picks the list in the
  // library, and read adds the fields of that kind to the common ones.
  function writable<Entry extends AgentSkill | McpServer>(
    path: string,
    shelfOf: (library: Library) => Entry[],
    read: (body: RequestBody, common: AgentSkill) => Entry,
  ) {
    // Without an id it creates an entry, with one it replaces the entry of that id.
    function save(request: SignedRequest, id?: string): Entry {
      const { body, user } = request;
      const space = askedSpace(messenger, request, request.param("space"));
      requireSpaceManager(space, user.id);
      const own = libraries.get(space.id) ?? { skills: [], servers: [] };
      libraries.set(space.id, own);
      const shelf = shelfOf(own);
      // A new entry has no id yet, so nothing matches and stored stays undefined.
      const stored = shelf.find((entry) => entry.id === id);
      if (id && !stored) throw new Refusal(404, "not_found", "Такой записи в пространстве нет. Обновите страницу.");
      // A blank key keeps the stored one on PATCH; on POST it becomes space- and the first eight
      // characters of a random UUID.
      const key = body.text("key").trim() || stored?.key || `space-${randomUUID().slice(0, 8)}`;
      // The entry being saved is left out of the comparison, so that a PATCH may repeat its own
      // key.
      if (shelf.some((entry) => entry !== stored && entry.key === key)) {
        throw new Refusal(409, "key_taken", "Этот ключ уже занят. Придумайте другой.");
      }
      // The reader may refuse too, so it runs before the shelf is touched: a refused PATCH leaves
      // the stored entry as it was.
      const entry = read(body, {
        id: id ?? randomUUID(),
        key,
        title: titleOf(body, "title"),
        description: body.text("description"),
        status: body.text("status") === "disabled" ? "disabled" : "active",
        scope_type: "space",
      });
      // Written into the existing object, so the entry keeps its place in the shelf.
      if (stored) Object.assign(stored, entry);
      else shelf.push(entry);
      announceAgents(messenger, space);
      return entry;
    }

    messenger.route(`POST /v1/spaces/:space/${path}`, (request) => save(request));
    messenger.route(`PATCH /v1/spaces/:space/${path}/:id`, (request) => save(request, request.param("id")));
  }

  messenger.route("GET /v1/agent-capabilities", (request): AgentCapabilities => {
    return offerOf(libraries, askedSpace(messenger, request).id);
  });

  writable(
    "agent-skills",
    ({ skills }) => skills,
    (body, common) => ({
      ...common,
      when_to_use: body.text("when_to_use"),
      prompt_markdown: body.text("prompt_markdown"),
      required_tool_ids: knownIds(body, "required_tool_ids", TOOLS),
    }),
  );

  writable(
    "agent-mcp-servers",
    ({ servers }) => servers,
    (body, common) => {
      const server_url = body.text("server_url");
      if (!/^https?:$/.test(URL.parse(server_url)?.protocol ?? "")) {
        throw new Refusal(400, "invalid_server_url", "Укажите адрес сервера целиком, начиная с https://.");
      }
      return { ...common, server_url };
    },
  );
}
