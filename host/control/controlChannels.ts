/*
 * Passes calls from a page on to the remote control host. Calls that come with an event go through
 * hostFor, which gives null for a sender that fails the trust check, just as when there is no
 * host; the call then does nothing, or answers that control is unsupported. Clearing the context
 * takes no event and skips that check.
 */
import type { RemoteControlSupport } from "../../shared/desktop/bridge.ts";
import { asRecord } from "../../shared/untrusted.ts";
import { type Sender, trustedControlSender } from "../bridge/senderTrust.ts";
import type { HostState } from "../hostState.ts";
import type { RemoteControlHost } from "./RemoteControlHost.ts";

export async function updateControlContext(
  host: HostState,
  event: Sender,
  context: unknown,
): Promise<RemoteControlSupport> {
  return hostFor(host, event)?.updateContext(context) ?? { supported: false };
}

export async function receiveControlPacket(host: HostState, event: Sender, packet: unknown): Promise<void> {
  // This sender is the call participant a packet came from, whereas event stands for the page that
  // hands it over.
  const { sender, bytes } = asRecord(packet);
  await hostFor(host, event)?.receive(sender, bytes);
}

export async function stopControlFromPage(host: HostState, event: Sender): Promise<void> {
  await hostFor(host, event)?.stop("local_stop");
}

export function clearRemoteControlContext(host: HostState): void {
  void host.remoteControlHost?.updateContext(null);
}

function hostFor(host: HostState, event: Sender): RemoteControlHost | null {
  return trustedControlSender(host, event) ? host.remoteControlHost : null;
}
