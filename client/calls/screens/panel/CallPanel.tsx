import { useCallback, useState } from "react";
import { keepIfSame } from "../../../records/sameRecord.ts";
import type { CallRoomHandle } from "../../engine/room/CallRoomHandle.ts";
import { useCallRoom } from "../../engine/useCallRoom.ts";
import type { CallPanelProps } from "./CallPanelProps.ts";
import { CallPanelView } from "./CallPanelView.tsx";
import { useSteady } from "./model/useSteady.ts";
import type { CameraDemand } from "./stage/useCameraDemand.ts";

/** They change with every syllable, and nothing here draws them. */
const LEVELS = new Set<keyof CallRoomHandle>(["localAudioLevel", "remoteAudioActive"]);

/** The one view of a live call. It holds the media room for as long as it is mounted, whatever it shows. */
export function CallPanel(props: CallPanelProps) {
  const [demand, setDemand] = useState<CameraDemand>({
    visibleVideoIdentities: [],
    videoSubscriptionsEnabled: props.presentation !== "hidden",
  });
  const onCameraDemand = useCallback((next: CameraDemand) => setDemand((held) => keepIfSame(held, next)), []);
  const room = useSteady(useCallRoom({ ...props, ...demand }), looksTheSame);
  return <CallPanelView {...props} room={room} onCameraDemand={onCameraDemand} />;
}

function looksTheSame(held: CallRoomHandle, next: CallRoomHandle): boolean {
  const fields = Object.keys(next) as (keyof CallRoomHandle)[];
  return fields.every((field) => held[field] === next[field] || LEVELS.has(field));
}
