/*
 * Manages the agents of a space: listing, making, changing, and issuing tokens to those that are
 * bots. Making and changing share one path, in which changed builds a complete new agent from the
 * request and the held one, and only then is it stored and announced. It also starts the library,
 * the proposals and the answering, and the library and the answers work from the same libraries.
 * Replies are built by agentRecord, and a token appears only in the reply that issues it.
 */
import { hash, randomBytes, randomInt } from "node:crypto";
import type { VirtualUser } from "../../../../client/records/agent.ts";
import { addUser, personRecord } from "../../accounts/users.ts";
import { announceGroupDetails, audience, tellConversation } from "../../chats/announcements.ts";
import { isGroup, requireRight } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { agentAnswers } from "./agentAnswers.ts";
import { changedSettings, choiceOf } from "./agentSettings.ts";
import { BOT_CONTROLLER, CONTROLLERS } from "./builtIn.ts";
import { library, offerOf } from "./library.ts";
import { proposals } from "./proposals.ts";
import { announceAgents, askedSpace, titleOf } from "./requests.ts";
import { addSampleAgents } from "./sampleAgents.ts";
import { agentsOf, canFindAgent, canManageAgent, isAgent, type AgentUser, type StoredAgent } from "./storedAgent.ts";

/**
 * Shared by the route below and the api_host told to clients, which puts the origin and "/api"
 * before it.
 */
const BOT_API = "/v1/bot-api";

/** Every member may make an agent; its creator, owners and admins may change it. */
export function agents(messenger: Messenger): void {
  const { organisation } = messenger;
  const libraries = messenger.keep("agentLibraries", () => addSampleAgents(organisation));
  // A function, not a value: an iterator can be walked only once, and each search needs a new one.
  const allAgents = () => organisation.users.values().filter(isAgent);
  library(messenger, libraries);
  proposals(messenger);
  agentAnswers(messenger, libraries);

  function managedAgent({ user, param }: SignedRequest): AgentUser {
    const found = organisation.users.get(param("id"));
    // Finding comes before rights, so someone who may not see an agent gets the same 404 as for an
    // unknown id and does not learn that it exists.
    if (!isAgent(found) || !canFindAgent(organisation, user, found)) {
      throw new Refusal(404, "virtual_user_not_found", "Агент не найден.");
    }
    requireRight(canManageAgent(organisation, user, found));
    return found;
  }

  function botOf(held: StoredAgent, body: RequestBody) {
    const { telegram } = held.settings;
    // A name left out falls back to the held one, so a bot can be saved without sending it again;
    // a new bot has none to fall back on and must send it.
    const username = body.text("telegram_username") || telegram?.username || "";
    // One letter, 1 to 28 word characters and "bot" make 5 to 32 characters in all: "desk_bot"
    // passes, "bot" alone does not.
    if (!/^[a-z]\w{1,28}bot$/i.test(username)) {
      throw new Refusal(400, "invalid_bot_name", "Имя бота пишется латиницей и заканчивается на bot.");
    }
    const isNamed = ({ settings }: StoredAgent) =>
      settings.telegram?.username?.toLowerCase() === username.toLowerCase();
    // Names are compared without regard to case across all spaces. The agent being saved is left
    // out, or it would clash with its own name.
    if (allAgents().some(({ agent }) => agent !== held && isNamed(agent))) {
      throw new Refusal(409, "bot_name_taken", "Это имя бота уже занято. Придумайте другое.");
    }
    return { username, privacy: body.has("telegram_privacy") ? body.flag("telegram_privacy") : telegram?.privacy };
  }

  /** Changes nothing itself, so a refusal leaves no half of a save behind. */
  function changed(held: StoredAgent, controllerKey: string | undefined, body: RequestBody): StoredAgent {
    const settings = changedSettings(held.settings, body, offerOf(libraries, held.spaceId));
    // A choice left out gives undefined and keeps the held value. Only the bot controller goes
    // through the name check and gains telegram settings, and their presence is what marks a bot
    // elsewhere.
    return {
      ...held,
      visibility: choiceOf(body, "visibility_mode", ["private", "space_public", "global_public"]) ?? held.visibility,
      status: choiceOf(body, "lifecycle_status", ["active", "disabled"]) ?? held.status,
      settings: controllerKey === BOT_CONTROLLER ? { ...settings, telegram: botOf(held, body) } : settings,
    };
  }

  messenger.route("GET /v1/bots", () => ({ bots: [{ key: "ai-agent" }] }));
  messenger.route("GET /v1/agent-controllers", () => ({ controllers: CONTROLLERS }));

  messenger.route("GET /v1/virtual-users", (request) => ({
    virtual_users: agentsOf(organisation, askedSpace(messenger, request).id)
      .filter((agent) => canFindAgent(organisation, request.user, agent))
      .map((agent) => agentRecord(agent, request.origin)),
  }));

  messenger.route("POST /v1/virtual-users", (request) => {
    const { user, body, origin } = request;
    const space = askedSpace(messenger, request);
    const keys = CONTROLLERS.map(({ key }) => key);
    const controllerKey = choiceOf(body, "controller_key", keys) ?? "basic_assistant";
    const firstName = titleOf(body, "display_title");
    // The defaults play the part of the held agent, so a new one passes the same checks as a
    // change. This happens before addUser, so a refusal leaves no user behind.
    const agent = changed(
      { spaceId: space.id, creatorId: user.id, visibility: "space_public", status: "active", settings: {} },
      controllerKey,
      body,
    );
    const made = Object.assign(addUser(organisation, { firstName, controllerKey, isVirtual: true }), { agent });
    announceAgents(messenger, space);
    // issueToken writes the hash into the same object the new user holds, so the token works at
    // once. Agents other than bots get no credential field.
    return { ...agentRecord(made, origin), ...(agent.settings.telegram && issueToken(agent)) };
  });

  messenger.route("PATCH /v1/virtual-users/:id", (request) => {
    const { body, origin } = request;
    const user = managedAgent(request);
    const firstName = body.has("display_title") ? titleOf(body, "display_title") : user.firstName;
    // The title and the new agent are both worked out before anything is assigned, so a refusal in
    // either leaves the user unchanged.
    Object.assign(user, { firstName, agent: changed(user.agent, user.controllerKey, body) });
    announceAgents(messenger, askedSpace(messenger, request, user.agent.spaceId));
    // Chats show the agent's name, so each one it sits in is told: a group through its details, a
    // direct chat seat by seat. Ids whose conversation is gone are skipped.
    for (const conversation of [...user.conversationIds].flatMap((id) => organisation.conversations.get(id) ?? [])) {
      if (conversation.discussion) continue;
      if (isGroup(conversation)) announceGroupDetails(messenger, conversation);
      else for (const seat of audience(messenger, conversation)) tellConversation(messenger, seat);
    }
    return agentRecord(user, origin);
  });

  messenger.route("POST /v1/virtual-users/:id/credentials/rotate", (request) => {
    const { agent } = managedAgent(request);
    // Narrower than managing: an owner or admin who may change the bot still cannot take over its
    // token.
    requireRight(agent.creatorId === request.user.id);
    if (!agent.settings.telegram) throw new Refusal(400, "not_a_bot", "Токен есть только у ботов.");
    // The new hash overwrites the old, so the former token stops working immediately.
    return issueToken(agent);
  });

  // All that a bot's program can do here: learn whether its token works.
  messenger.publicRoute(`GET ${BOT_API}/:token/getMe`, ({ param }) => {
    // The token is accepted with or without "bot" in front. Only hashes are kept, so the one given
    // is hashed for comparison; agents without a token have no hash and cannot match.
    const tokenHash = hash("sha256", param("token").replace(/^bot/, ""));
    const bot = allAgents().find(({ agent }) => agent.tokenHash === tokenHash);
    if (!bot) throw new Refusal(401, "invalid_token", "Токен не действует.");
    return { ok: true, result: { first_name: bot.firstName, username: bot.agent.settings.telegram?.username } };
  });
}

function issueToken(agent: StoredAgent) {
  // The upper bound is exclusive, so the number has exactly ten digits. The 26 random bytes become
  // 35 characters, which makes 46 with the colon.
  const token = `${randomInt(1e9, 1e10)}:${randomBytes(26).toString("base64url")}`;
  // Only the hash is kept, so a lost token cannot be shown again and has to be rotated.
  agent.tokenHash = hash("sha256", token);
  return { credential: { token } };
}

/**
 * Settings are spread at the top level, and identity and status go under virtual_user. The token
 * hash sits beside the settings, not in them, and is not picked here, so it stays out of replies.
 */
function agentRecord(user: AgentUser, origin: string): VirtualUser {
  const { spaceId, creatorId, visibility, status, settings } = user.agent;
  return {
    ...settings,
    telegram: settings.telegram && { ...settings.telegram, api_host: `${origin}/api${BOT_API}` },
    enabled: status !== "disabled",
    virtual_user: {
      user_id: user.id,
      user: personRecord(user),
      space_id: spaceId,
      creator_user_id: creatorId,
      controller_key: user.controllerKey,
      visibility_mode: visibility,
      lifecycle_status: status,
    },
  };
}
