import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { createServer, type Server } from "node:http";
import { join } from "node:path";
import { messageOf } from "../../shared/untrusted.ts";
import { atomicWrite } from "../files/atomicWrite.ts";
import type { HostState } from "../hostState.ts";
import { handleLocalApiBridgeRequest } from "./forwardRequest.ts";
import { handleLocalApiBridgeUpgrade } from "./forwardUpgrade.ts";

/** Starts the loopback server through which pages reach the messenger server, and returns its origin. */
export async function ensureLocalApiBridgeServer(host: HostState): Promise<string> {
  if (host.localApiBridgeServer) return host.localApiBridgeOrigin;

  // The caller is on this computer and sets its own limits; the default would cut a long upload.
  const server = createServer({ requestTimeout: 0, keepAliveTimeout: 120_000 });
  server.on("request", (request, reply) => void handleLocalApiBridgeRequest(host, request, reply));
  server.on("upgrade", (request, socket, head) => void handleLocalApiBridgeUpgrade(host, request, socket, head));
  const port = await listen(host, server);
  host.localApiBridgeServer = server;
  host.localApiBridgeOrigin = `http://127.0.0.1:${port}`;
  host.log.info("[desktop-api-bridge] listening", {
    origin: host.localApiBridgeOrigin,
    upstream: host.profile.apiOrigin,
  });
  return host.localApiBridgeOrigin;
}

/** On the last port if it is free: open pages know it, and what they have cached lies under its addresses. */
async function listen(host: HostState, server: Server): Promise<number> {
  const file = join(host.profile.userDataDir, "bridge-port");
  const open = async (port: number) => once(server.listen(port, "127.0.0.1"), "listening");
  const last = Number(await readFile(file, "utf8").catch(() => 0));
  await open(last).catch(() => open(0));

  const address = server.address();
  if (!address || typeof address === "string") {
    server.close();
    throw new Error("Failed to determine desktop API bridge address.");
  }
  try {
    if (address.port !== last) atomicWrite(file, String(address.port));
  } catch (error) {
    host.log.warn("[desktop-api-bridge] port not kept", { error: messageOf(error) });
  }
  return address.port;
}

/** Requests under way may finish; new ones are refused. */
export function closeLocalApiBridgeServer(host: HostState): void {
  host.localApiBridgeServer?.close();
  host.localApiBridgeServer = null;
  host.localApiBridgeOrigin = "";
}
