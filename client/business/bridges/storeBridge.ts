import {
  apiCreateBridge,
  apiListBridges,
  apiRotateBridgeToken,
  apiUpdateBridge,
  type BridgeSettings,
} from "../../core/endpoints/serviceBridges.ts";
import type { BridgeProvider, BridgeRecord, ServiceBridge } from "../../records/serviceBridge.ts";
import { createOnce, type Unanswered } from "../../core/requests/createOnce.ts";

interface BridgeToStore {
  /** None for a new one. */
  readonly bridge: ServiceBridge | undefined;
  readonly provider: BridgeProvider;
  readonly settings: BridgeSettings;
}

/** `unanswered` lasts as long as the form. */
export async function storeBridge(
  token: string,
  spaceId: string,
  { bridge, provider, settings }: BridgeToStore,
  unanswered: Unanswered[],
): Promise<BridgeRecord> {
  if (bridge) return apiUpdateBridge(token, spaceId, bridge.id, settings);
  const list = async () =>
    ((await apiListBridges(token, spaceId)).bridges ?? [])
      .filter((one) => one.provider === provider)
      .map(({ id, title }) => ({ id, title: title ?? "" }));
  return createOnce(unanswered, {
    title: settings.title ?? "",
    // As it was before the first try: the form doesn't show what that may have made.
    before: unanswered[0]?.before ?? (await list()),
    list,
    create: () => apiCreateBridge(token, spaceId, { provider, ...settings }),
    async adopt({ id }) {
      const saved = await apiUpdateBridge(token, spaceId, id, settings);
      // The token was in the answer that got lost.
      return provider === "crafttalk" ? apiRotateBridgeToken(token, spaceId, id) : saved;
    },
  });
}
