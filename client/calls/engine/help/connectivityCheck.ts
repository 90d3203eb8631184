import type { CallConfig } from "../../../records/call.ts";
import type { connectivityOutcomeLabels, connectivityRouteLabels } from "./callHelpLabels.ts";

export type ConnectivityRoute = keyof typeof connectivityRouteLabels;
export type ConnectivityOutcome = keyof typeof connectivityOutcomeLabels;

export interface RouteResult {
  route: ConnectivityRoute;
  outcome: ConnectivityOutcome;
  duration_ms: number;
}

export interface ConnectivityCheckOptions {
  signal: AbortSignal;
  config(): Promise<CallConfig>;
  peer(configuration: RTCConfiguration): RTCPeerConnection;
  progress(result: RouteResult): void;
}

const MEDIA_ROUTES = ["stun", "turn-udp", "turn-tcp", "turn-tls"] as const;
const ROUTE_WAIT_MS = 8000;
const LONGEST_ADDRESS = 2048;

type MediaRoute = (typeof MEDIA_ROUTES)[number];

/** Tries each way that a call's media could take, one after another, without microphone or camera. */
export async function runConnectivityCheck(options: ConnectivityCheckOptions): Promise<RouteResult[]> {
  const { signal } = options;
  const results: RouteResult[] = [];

  function record(route: ConnectivityRoute, outcome: ConnectivityOutcome, startedAt: number) {
    if (signal.aborted) return;
    const result = { route, outcome, duration_ms: Math.round(performance.now() - startedAt) };
    results.push(result);
    options.progress(result);
  }

  if (signal.aborted) return results;
  const askedAt = performance.now();
  const config = await options.config().catch(() => null);
  record("api", config ? "reachable" : "failed", askedAt);
  if (!config) return results;

  for (const route of MEDIA_ROUTES) {
    if (signal.aborted) break;
    const startedAt = performance.now();
    record(route, await tryRoute(route, serversOf(route, config), options), startedAt);
  }
  return results;
}

function serversOf(route: MediaRoute, { ice_servers }: CallConfig): RTCIceServer[] {
  return (ice_servers ?? [])
    .map((server) => ({ ...server, urls: [server.urls].flat().filter((address) => routeOf(address) === route) }))
    .filter(({ urls }) => urls.length > 0);
}

function routeOf(address: unknown): MediaRoute | undefined {
  if (typeof address !== "string" || address.length > LONGEST_ADDRESS) return undefined;
  const transport = /[?&]transport=([^&]*)/i.exec(address)?.[1]?.toLowerCase();
  if (/^stuns?:/i.test(address)) return "stun";
  if (/^turn:/i.test(address)) return transport === "tcp" ? "turn-tcp" : "turn-udp";
  return /^turns:/i.test(address) && transport !== "udp" ? "turn-tls" : undefined;
}

async function tryRoute(
  route: MediaRoute,
  iceServers: RTCIceServer[],
  { peer, signal }: ConnectivityCheckOptions,
): Promise<ConnectivityOutcome> {
  if (iceServers.length === 0) return "unavailable";
  let connection: RTCPeerConnection;
  try {
    connection = peer({ iceServers, iceTransportPolicy: route === "stun" ? "all" : "relay" });
  } catch {
    return "unavailable";
  }

  const { promise: outcome, resolve: settle } = Promise.withResolvers<ConnectivityOutcome>();
  const listening = new AbortController();
  const whileOpen = { signal: listening.signal };
  const timer = setTimeout(settle, ROUTE_WAIT_MS, "failed");
  const onCandidate = ({ candidate }: RTCPeerConnectionIceEvent) => {
    if (!candidate) return settle("failed");
    const type = candidate.type ?? /\btyp (\w+)/.exec(candidate.candidate)?.[1];
    if (type === (route === "stun" ? "srflx" : "relay")) settle("reachable");
  };
  const onGathering = () => connection.iceGatheringState === "complete" && settle("failed");
  signal.addEventListener("abort", () => settle("unavailable"), whileOpen);
  connection.addEventListener("icecandidate", onCandidate, whileOpen);
  connection.addEventListener("icegatheringstatechange", onGathering, whileOpen);
  startGathering(connection).catch(() => settle("failed"));
  try {
    return await outcome;
  } finally {
    clearTimeout(timer);
    listening.abort();
    connection.close();
  }
}

async function startGathering(connection: RTCPeerConnection): Promise<void> {
  // An offer needs something to carry.
  connection.createDataChannel("connectivity-check");
  await connection.setLocalDescription(await connection.createOffer());
}
