import { memo, type MouseEvent, useEffect, useRef } from "react";
import { Avatar } from "../../../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../../../core/avatars/avatarLookRules.ts";
import { classNames } from "../../../../look/classNames.ts";
import { IconButton } from "../../../../look/controls/IconButton.tsx";
import {
  CollapseGlyph,
  ExpandGlyph,
  MicrophoneGlyph,
  MicrophoneOffGlyph,
  ScreenGlyph,
} from "../../../../look/icons/glyphs.ts";
import { plural } from "../../../../look/plural.ts";
import type { TileFacts } from "./tileRules.ts";
import { useTrackVideoElement } from "./videoBinding.ts";
import "./callTile.css";

interface CallParticipantTileProps extends TileFacts {
  localVideoRef: (element: HTMLVideoElement | null) => void;
  /** Nobody talks yet: names stand large, and the other side gets rings. */
  ringing: boolean;
  /** Only meeting rooms have a status line then. */
  conferenceCaption: boolean;
  compact?: boolean;
  featured?: boolean;
  pinned?: boolean;
  fullscreenActive?: boolean;
  /** In a recording a microphone that is on has its badge, too. */
  recorded?: boolean;
  onClick?: (identity: string) => void;
  onFullscreen?: (identity: string) => void;
}

const DOUBLE_CLICK_MS = 250;

export const CallParticipantTile = memo(function CallParticipantTile(tile: CallParticipantTileProps) {
  const { identity, label, isSelf, hasVideo, onClick, onFullscreen } = tile;
  const remoteVideoRef = useTrackVideoElement(tile.videoTrack);
  const ringing = tile.ringing && !hasVideo && !tile.compact;
  const calling = ringing && !isSelf;
  const lateClick = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(lateClick.current), []);

  function press({ detail: clicks }: MouseEvent) {
    clearTimeout(lateClick.current);
    // Unpinning at the first click would take the tile away from under the second.
    if (!onFullscreen || clicks === 0) onClick?.(identity);
    else if (clicks === 1) lateClick.current = setTimeout(() => onClick?.(identity), DOUBLE_CLICK_MS);
  }

  return (
    <div
      className={classNames(
        "callTile",
        hasVideo ? "participantTileHasVideo" : "callTile-quiet",
        ringing && "callTile-ringing",
        calling && "callTile-calling",
        isSelf && "localParticipantTile",
        tile.compact && "compactParticipantTile",
        tile.featured && "featuredParticipantTile",
        tile.speaking && !ringing && "speakingParticipantTile",
      )}
      data-participant-identity={identity}
      data-tone={avatarTone(tile.personName, "dm")}
      onDoubleClick={() => onFullscreen?.(identity)}
    >
      {calling && <ThreeMarks className="ringWaves" />}
      {/* Also under a video, whose first picture may take seconds */}
      <Avatar kind={tile.isRoom ? "group" : "dm"} title={tile.personName} src={tile.avatarUrl} />
      <video ref={isSelf ? tile.localVideoRef : remoteVideoRef} autoPlay muted playsInline />
      {tile.sharing && (
        <span className="callShare">
          <ScreenGlyph size="tiny" />
          <span>Показывает экран</span>
        </span>
      )}
      {ringing ? (
        <span className="callerName">
          <strong>{label}</strong>
          {tile.statusLine}
        </span>
      ) : (
        <span className="callName">
          {tile.microphoneMuted && <MicrophoneOffGlyph label="Микрофон выключен" />}
          {!tile.microphoneMuted && tile.recorded && (
            <MicrophoneGlyph label="Микрофон включён" style={{ color: "inherit" }} />
          )}
          {!tile.microphoneMuted && tile.speaking && <ThreeMarks className="voiceMark" />}
          {tile.isRoom && <small>▣ Переговорная</small>}
          <span>{label}</span>
          {(tile.isRoom || !tile.conferenceCaption) && <small>{tile.statusLine}</small>}
        </span>
      )}
      {onClick && (
        <button
          type="button"
          className="callTilePress"
          aria-label={`Закрепить: ${label}`}
          aria-pressed={tile.pinned === true}
          onClick={press}
        />
      )}
      {onFullscreen && (
        <IconButton
          className="callTileFullscreen"
          icon={tile.fullscreenActive ? CollapseGlyph : ExpandGlyph}
          label={tile.fullscreenActive ? "Закрыть полноэкранный режим" : "Открыть участника на весь экран"}
          onClick={() => onFullscreen(identity)}
          onDoubleClick={(event) => event.stopPropagation()}
        />
      )}
    </div>
  );
});

function ThreeMarks({ className }: { className: string }) {
  return (
    <span className={className} aria-hidden="true">
      <i />
      <i />
      <i />
    </span>
  );
}

/** Stands for those whom a strip leaves out. */
export function OverflowTile({ count }: { count: number }) {
  if (count <= 0) return null;
  return (
    <div className="callTile callTile-overflow compactParticipantTile">
      <strong>+{count}</strong>
      {plural(count, ["участник", "участника", "участников"])}
    </div>
  );
}
