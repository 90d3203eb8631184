import { Avatar } from "../../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../../core/avatars/avatarLookRules.ts";
import { classNames } from "../../../look/classNames.ts";
import { MicrophoneGlyph, MicrophoneOffGlyph, ScreenGlyph, VideoCameraGlyph } from "../../../look/icons/glyphs.ts";
import { useTrackVideoElement, type VideoTrack } from "../panel/tiles/videoBinding.ts";

interface CompactTileProps {
  label: string;
  avatarUrl?: string;
  /** The picture lies over the avatar, which shows until its first frame. */
  track: VideoTrack | null;
  isScreen?: boolean;
  isMirrored?: boolean;
  isSpeaking?: boolean;
  microphoneMuted?: boolean;
  /** What the person sends besides the voice. */
  sends?: "screen" | "camera";
  /** Why a shared screen stands still. */
  note?: string;
}

export function DesktopMiniParticipantTile(tile: CompactTileProps) {
  const { label, track, microphoneMuted, sends } = tile;
  const videoRef = useTrackVideoElement(track);
  if (tile.note) {
    return <CompactStatusTile name={label} avatarUrl={tile.avatarUrl} status={`${label} · ${tile.note}`} />;
  }
  return (
    <div
      className={classNames(
        "compactCallTile",
        tile.isScreen && "compactCallTile-screen",
        tile.isMirrored && "compactCallTile-mirrored",
        tile.isSpeaking && "compactCallTile-speaking",
      )}
      data-tone={avatarTone(label, "dm")}
    >
      {!(tile.isScreen && track) && <Avatar kind="dm" title={label} src={tile.avatarUrl} />}
      {track && <video ref={videoRef} muted autoPlay playsInline />}
      <span className="compactCallName">{label}</span>
      <span className="compactCallBadges">
        {microphoneMuted === true && <MicrophoneOffGlyph label="Микрофон выключен" />}
        {microphoneMuted === false && <MicrophoneGlyph label="Микрофон включен" />}
        {sends === "screen" && <ScreenGlyph label="Показывает экран" />}
        {sends === "camera" && <VideoCameraGlyph label="Видео включено" />}
      </span>
    </div>
  );
}

/** Takes the tile's place while there is nobody to see. */
export function CompactStatusTile(props: { name: string; avatarUrl?: string; status: string; isRinging?: boolean }) {
  return (
    <div className="compactCallTile compactCallTile-status" data-tone={avatarTone(props.name, "dm")}>
      {props.isRinging && [1, 2, 3].map((ring) => <i key={ring} className="compactCallRing" />)}
      <Avatar kind="dm" title={props.name} src={props.avatarUrl} />
      <p>{props.status}</p>
    </div>
  );
}
