import { randomBytes, randomUUID } from "node:crypto";
import type { BridgeProvider, BridgeRecord, ServiceBridge } from "../../../../client/records/serviceBridge.ts";
import { setPhoto, uploadedPhoto } from "../../accounts/photos.ts";
import { fileReply } from "../../http/fileReply.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { HasPhoto, StoredSpace } from "../../organisation.ts";
import { callerSpace, requireSpaceManager } from "../spaces/spaceRules.ts";
import { sampleBridges } from "./sampleBridges.ts";

export interface StoredBridge extends HasPhoto {
  spaceId: string;
  provider: BridgeProvider;
  title: string;
  botId: string;
  queueId: string;
  config: Record<string, string>;
  isDisabled?: boolean;
  /** No channel is reached from here, so the secrets themselves are not kept. */
  hasSecret: boolean;
}

const PROVIDERS: BridgeProvider[] = [
  "telegram",
  "max",
  "webchat",
  "crafttalk",
  "sip",
  "vk_private_messages",
  "vk_mentions",
];
/** Those that stay silent without a secret. */
const NEED_SECRET: BridgeProvider[] = ["telegram", "max", "crafttalk", "vk_private_messages", "vk_mentions"];
const BRIDGE = "/v1/spaces/:id/bridges/:bridge";

/** The ways in which outside channels reach the queues of a space. Nothing passes through them here. */
export function bridges(messenger: Messenger): void {
  const { organisation, files } = messenger;
  const held = messenger.keep("bridges", sampleBridges);

  function managedSpace(request: SignedRequest): StoredSpace {
    const space = callerSpace(organisation, request);
    requireSpaceManager(space, request.user.id);
    return space;
  }

  function managedBridge(request: SignedRequest): StoredBridge {
    const space = managedSpace(request);
    const bridge = held.get(request.param("bridge"));
    if (bridge?.spaceId === space.id) return bridge;
    throw new Refusal(404, "bridge_not_found", "Это подключение уже удалено. Обновите страницу.");
  }

  messenger.route("GET /v1/spaces/:id/bridges", (request) => {
    const space = managedSpace(request);
    const own = held.values().filter(({ spaceId }) => spaceId === space.id);
    return { bridges: [...own.map((bridge) => bridgeRecord(bridge, request.origin))] };
  });

  messenger.route("POST /v1/spaces/:id/bridges", (request): BridgeRecord => {
    const { body, origin } = request;
    const space = managedSpace(request);
    const provider = PROVIDERS.find((name) => name === body.text("provider"));
    if (!provider) throw new Refusal(400, "invalid_provider", "Такой канал не поддерживается.");
    const empty = { title: "", botId: "", queueId: "", config: {}, hasSecret: false, photoVersion: 0 };
    const bridge = { id: randomUUID(), spaceId: space.id, provider, ...empty };
    Object.assign(bridge, changesOf(space, bridge, body));
    held.set(bridge.id, bridge);
    return { bridge: bridgeRecord(bridge, origin), ...(provider === "crafttalk" && { api_token: newToken() }) };
  });

  messenger.route(`PATCH ${BRIDGE}`, (request): BridgeRecord => {
    const bridge = managedBridge(request);
    Object.assign(bridge, changesOf(callerSpace(organisation, request), bridge, request.body));
    return { bridge: bridgeRecord(bridge, request.origin) };
  });

  messenger.route(`DELETE ${BRIDGE}`, (request) => void held.delete(managedBridge(request).id));

  messenger.route(`POST ${BRIDGE}/rotate-token`, (request): BridgeRecord => {
    const bridge = managedBridge(request);
    if (bridge.provider !== "crafttalk") throw new Refusal(400, "no_api_token", "У этого подключения нет API-токена.");
    return { bridge: bridgeRecord(bridge, request.origin), api_token: newToken() };
  });

  messenger.route(`PUT ${BRIDGE}/photo`, (request): BridgeRecord => {
    const bridge = managedBridge(request);
    setPhoto(bridge, uploadedPhoto(files, request.body));
    return { bridge: bridgeRecord(bridge, request.origin) };
  });

  // The widget shows it on other sites.
  messenger.publicRoute("GET /webchat/v1/bridges/:bridge/photo", ({ param }) => {
    const photo = held.get(param("bridge"))?.photo;
    if (!photo) throw new Refusal(404, "photo_not_found", "Логотип не найден.");
    return fileReply(files, photo);
  });
}

/** Kept by nobody: whoever loses it has a new one made. */
function newToken(): string {
  return `vbt_${randomBytes(32).toString("base64url")}`;
}

function changesOf(space: StoredSpace, bridge: StoredBridge, body: RequestBody): Partial<StoredBridge> {
  const queueId = body.has("default_space_folder_id") ? body.text("default_space_folder_id") : bridge.queueId;
  const folder = space.folders.find(({ id }) => id === queueId);
  if (!folder || folder.memberIds) {
    throw new Refusal(422, "invalid_queue_folder", "Выберите папку, которую видят все участники пространства.");
  }
  const config = Object.entries(body.record("config").fields).filter(([, value]) => typeof value === "string");
  const secrets = Object.values(body.record("secret_values").fields).filter((value) => typeof value === "string");
  return {
    queueId,
    title: body.has("title") ? body.text("title").trim() : bridge.title,
    botId: body.has("provider_bot_id") ? body.text("provider_bot_id") : bridge.botId,
    config: body.has("config") ? (Object.fromEntries(config) as Record<string, string>) : bridge.config,
    hasSecret: bridge.hasSecret || secrets.some((secret) => secret.trim() !== ""),
  };
}

function bridgeRecord(bridge: StoredBridge, origin: string): ServiceBridge {
  const { id, provider, title, botId, queueId, config, photo, photoVersion, isDisabled, hasSecret } = bridge;
  const isMute = NEED_SECRET.includes(provider) && !hasSecret;
  return {
    id,
    provider,
    title,
    status: isDisabled ? "disabled" : isMute ? "error" : "active",
    last_status_hint: isMute ? "Канал не принял токен" : "",
    provider_bot_id: botId,
    default_space_folder_id: queueId,
    routing_mode: "public_space_group",
    config: photo ? { ...config, avatar_url: `${origin}/webchat/v1/bridges/${id}/photo?v=${photoVersion}` } : config,
  };
}
