import { useCallPanel } from "../model/CallPanelModel.ts";
import { useSteadyHandler } from "../model/useSteady.ts";
import { CallParticipantTile } from "../tiles/CallParticipantTile.tsx";
import type { TileFacts } from "../tiles/tileRules.ts";

/** A participant's tile with what this panel lets it do. */
export function StageTile({ tile, compact, featured }: { tile: TileFacts; compact?: boolean; featured?: boolean }) {
  const { props, room, flags, stage, fullscreen, presentation } = useCallPanel();
  const toggleFullscreen = useSteadyHandler(fullscreen.toggleParticipantFullscreen);
  const ringing = tile.isBeingCalled || flags.incoming || props.call.status === "ringing";
  return (
    <CallParticipantTile
      {...tile}
      compact={compact}
      featured={featured}
      ringing={ringing}
      localVideoRef={room.localVideoRef}
      conferenceCaption={flags.roomChrome && !tile.isBeingCalled}
      pinned={tile.identity === stage.pinnedIdentity}
      fullscreenActive={featured && stage.layout.kind === "fullscreen"}
      onClick={flags.interactiveTiles && !ringing && presentation === "full" ? stage.togglePin : undefined}
      onFullscreen={featured && flags.interactiveTiles ? toggleFullscreen : undefined}
    />
  );
}
