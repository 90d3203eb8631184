import { useCallback, useState } from "react";
import { keepIfSame } from "../../../records/sameRecord.ts";
import { useCallRoom } from "../../engine/useCallRoom.ts";
import type { CallPanelProps } from "./CallPanelProps.ts";
import { CallPanelView } from "./CallPanelView.tsx";
import type { CameraDemand } from "./stage/useCameraDemand.ts";
import { useQuietLiveMedia } from "./tiles/useQuietLiveMedia.ts";

/** The one view of a live call. It holds the media room for as long as it is mounted, whatever it shows. */
export function CallPanel(props: CallPanelProps) {
  const [demand, setDemand] = useState<CameraDemand>({
    visibleVideoIdentities: [],
    videoSubscriptionsEnabled: props.presentation !== "hidden",
  });
  const onCameraDemand = useCallback((next: CameraDemand) => setDemand((held) => keepIfSame(held, next)), []);
  const room = useCallRoom({ ...props, ...demand });
  useQuietLiveMedia();
  return <CallPanelView {...props} room={room} onCameraDemand={onCameraDemand} />;
}
