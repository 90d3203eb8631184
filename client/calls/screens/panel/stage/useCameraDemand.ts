import { useLayoutEffect, useState } from "react";
import { VideoSubscriptionRetention } from "../../../engine/stage/VideoSubscriptionRetention.ts";
import { useSteady } from "../model/useSteady.ts";

export interface CameraDemand {
  visibleVideoIdentities: readonly string[];
  videoSubscriptionsEnabled: boolean;
}

/** Asks for the cameras of those on screen, and of those who were a moment ago. */
export function useCameraDemand(
  onScreen: readonly string[],
  roster: readonly string[],
  videoSubscriptionsEnabled: boolean,
  onDemand: (demand: CameraDemand) => void,
): void {
  const [retention] = useState(() => new VideoSubscriptionRetention());
  const wanted = useSteady(onScreen);

  useLayoutEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    function update() {
      const now = performance.now();
      onDemand({ visibleVideoIdentities: retention.update(wanted, now, new Set(roster)), videoSubscriptionsEnabled });
      const delay = retention.nextReleaseDelay(now);
      if (delay < Infinity) timer = setTimeout(update, Math.max(1, delay));
    }
    update();
    return () => clearTimeout(timer);
  }, [retention, wanted, roster, videoSubscriptionsEnabled, onDemand]);
}
