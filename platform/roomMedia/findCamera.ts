import { lookup } from "node:dns/promises";
import { BlockList, isIP } from "node:net";

/** Shows FFmpeg's own test picture, so that a network camera can be tried where there is none. */
export const TEST_CAMERA = "rtsp://127.0.0.1/test-camera";

/** The camera's address with its host resolved, so that nothing outside the allowed networks is ever called. */
export async function findCamera({ url, destinations }: { url: string; destinations: string[] }): Promise<string> {
  const address = new URL(url);
  const host = address.hostname.replace(/^\[|\]$/g, "");
  const found = await lookup(host).catch(() => {
    throw new Error("camera_connection_failed");
  });
  if (!allowedNetworks(destinations).check(found.address, `ipv${found.family === 6 ? 6 : 4}`)) {
    throw new Error("camera_destination_blocked");
  }
  address.hostname = found.family === 6 ? `[${found.address}]` : found.address;
  return address.href;
}

function allowedNetworks(destinations: string[]): BlockList {
  const networks = new BlockList();
  for (const destination of destinations) {
    const [address = "", prefix] = destination.split("/");
    const family = isIP(address);
    const isWhole = prefix === undefined || /^\d{1,3}$/.test(prefix);
    const length = Number(prefix ?? (family === 6 ? 128 : 32));
    if (!family || !isWhole || length > (family === 6 ? 128 : 32)) throw new Error("camera_configuration");
    networks.addSubnet(address, length, `ipv${family === 6 ? 6 : 4}`);
  }
  return networks;
}
