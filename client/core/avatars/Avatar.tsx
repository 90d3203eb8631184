/*
 * Renders a person or chat as a picture or, without a usable one, as initials or the bookmark of a
 * "saved" avatar, with up to two badges over it. The status feeds two things: the default label
 * and one more badge, which joins those given by the caller before they are ranked and cut.
 * `usePicture` decides between picture and initials, and gets the image's `onError` back through
 * the spread props.
 */
import type { CSSProperties } from "react";
import { classNames } from "../../look/classNames.ts";
import { BookmarkGlyph, SpaceGlyph } from "../../look/icons/glyphs.ts";
import { AvailabilityStatusIcon } from "./AvailabilityStatusIcon.tsx";
import { avatarInitials, avatarTone } from "./avatarLookRules.ts";
import { availabilityBadgeKind, availabilityLabel, type Presence } from "./presenceRules.ts";
import { usePicture } from "./usePicture.ts";
import "./Avatar.css";

export interface AvatarBadge {
  /** "lock", "external" or a status; any other kind is a space. */
  kind: string;
  /**
   * Read only for a space badge; without it the space gets a general glyph.
   */
  src?: string;
}

export interface AvatarProps {
  /** The name that gives the initials and the colour. */
  title?: string | null;
  /** Gives the colour where the title is only a part of the name. */
  fullName?: string;
  kind: string;
  src?: string | null;
  /**
   * Supplies the label, unless one is given, and a badge that competes with `badges` for the two
   * places.
   */
  status?: Presence | null;
  badges?: readonly AvatarBadge[];
  /** Spoken and shown on hover, in place of what the status says. */
  label?: string;
  loading?: "lazy" | "eager";
  /** Pixels. Without it, the surrounding styles set `--avatar-size`. */
  size?: number;
  className?: string;
}

/**
 * The default label applies only when `label` is undefined: an empty string stays empty and hides
 * the avatar from assistive technology. A `size` of 0 counts as none.
 */
export function Avatar({
  title,
  fullName,
  kind,
  src,
  status,
  badges = [],
  label = availabilityLabel(status),
  loading,
  size,
  className,
}: AvatarProps) {
  const picture = usePicture(src);

  return (
    <span
      className={classNames("avatar", `avatar-${kind}`, className)}
      data-tone={avatarTone(fullName ?? title, kind)}
      style={size ? ({ "--avatar-size": `${size}px` } as CSSProperties) : undefined}
      {...(label ? { role: "img", "aria-label": label, title: label } : { "aria-hidden": true })}
    >
      {picture.src ? (
        <span className="avatarFace avatarFace-picture">
          <img {...picture} alt="" loading={loading} draggable={false} />
        </span>
      ) : (
        <span className="avatarFace">{kind === "saved" ? <BookmarkGlyph /> : avatarInitials(title)}</span>
      )}
      {badgeBox(shownBadges(badges, status))}
    </span>
  );
}

/**
 * The combined kinds draw two marks within one badge item, so a call during a vacation takes up
 * one of the two places, not both.
 */
export function AvatarBadgeGlyph({ badge }: { badge: AvatarBadge }) {
  switch (badge.kind) {
    case "lock":
      return "🔒";
    case "external":
      return "↗";
    case "status-online":
      return <i className="avatarStatusDot" />;
    case "status-away":
      return <AvailabilityStatusIcon kind="away" />;
    case "status-on-call":
    case "status-vacation-call":
      return (
        <>
          <AvailabilityStatusIcon kind="on_call" />
          {badge.kind === "status-vacation-call" && <AvailabilityStatusIcon kind="vacation" />}
        </>
      );
    case "status-vacation":
    case "status-vacation-online":
      return (
        <>
          <AvailabilityStatusIcon kind="vacation" />
          {badge.kind === "status-vacation-online" && <i className="avatarStatusDot" />}
        </>
      );
    default:
      return badge.src ? <img src={badge.src} alt="" /> : <SpaceGlyph />;
  }
}

/**
 * Sorting is stable and makes a copy, so equal weights keep the caller's order and the given
 * array, which may be a shared constant, isn't changed. Given a space and a lock for someone
 * online, the weights 2, 0, 1 sort to lock, status, space, and the space is dropped.
 */
function shownBadges(given: readonly AvatarBadge[], status: AvatarProps["status"]): AvatarBadge[] {
  const statusKind = availabilityBadgeKind(status);
  const all = statusKind ? [...given, { kind: statusKind }] : given;
  return all.toSorted((a, b) => weight(a) - weight(b)).slice(0, 2);
}

function weight({ kind }: AvatarBadge): number {
  if (kind === "lock") return 0;
  return kind.startsWith("status-") ? 1 : 2;
}

function badgeBox(badges: AvatarBadge[]) {
  const [first, second] = badges;
  if (!first) return null;
  // A status that stands alone gets the medallion look, except the online dot. The test must look
  // at the list after the cut, since a second badge turns the box into a combo instead.
  const medallion = !second && first.kind.startsWith("status-") && first.kind !== "status-online";
  return (
    <span
      className={classNames("avatarBadge", second && "avatarBadge-combo", medallion && "avatarBadge-statusMedallion")}
    >
      {badges.map((badge) => (
        <span key={`${badge.kind}:${badge.src}`} className={`avatarBadgeItem avatarBadge-${badge.kind}`}>
          <AvatarBadgeGlyph badge={badge} />
        </span>
      ))}
    </span>
  );
}
