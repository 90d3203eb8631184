import { once } from "node:events";
import { createServer } from "node:http";
import type { HostState } from "../hostState.ts";
import { handleLocalApiBridgeRequest } from "./forwardRequest.ts";
import { handleLocalApiBridgeUpgrade } from "./forwardUpgrade.ts";

/** Starts the loopback server through which pages reach the messenger server, and returns its origin. */
export async function ensureLocalApiBridgeServer(host: HostState, port = 0): Promise<string> {
  if (host.localApiBridgeServer) return host.localApiBridgeOrigin;

  // The caller is on this computer and sets its own limits; the default would cut a long upload.
  const server = createServer({ requestTimeout: 0, keepAliveTimeout: 120_000 });
  server.on("request", (request, reply) => void handleLocalApiBridgeRequest(host, request, reply));
  server.on("upgrade", (request, socket, head) => void handleLocalApiBridgeUpgrade(host, request, socket, head));
  await once(server.listen(port, "127.0.0.1"), "listening");

  const address = server.address();
  if (!address || typeof address === "string") {
    server.close();
    throw new Error("Failed to determine desktop API bridge address.");
  }
  host.localApiBridgeServer = server;
  host.localApiBridgeOrigin = `http://127.0.0.1:${address.port}`;
  host.log.info("[desktop-api-bridge] listening", {
    origin: host.localApiBridgeOrigin,
    upstream: host.profile.apiOrigin,
  });
  return host.localApiBridgeOrigin;
}

/** Requests under way may finish; new ones are refused. */
export function closeLocalApiBridgeServer(host: HostState): void {
  host.localApiBridgeServer?.close();
  host.localApiBridgeServer = null;
  host.localApiBridgeOrigin = "";
}
