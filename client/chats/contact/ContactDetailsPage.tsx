import { useEffect, useRef } from "react";
import { lastSeenText } from "../../conversations/display/presenceTexts.ts";
import { avatarTone } from "../../core/avatars/avatarLook.ts";
import { AvatarWithPresenceDot } from "../../core/avatars/AvatarWithPresenceDot.tsx";
import { onCallLabel } from "../../core/avatars/presence.ts";
import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ArrowLeftGlyph, SpeechGlyph } from "../../look/icons/glyphs.ts";
import type { PeerStatus } from "../../records/status.ts";
import { useApp } from "../../runtime/context.ts";
import { usePeerStatus } from "../../session/availability/peers/peerStatuses.ts";
import { StatusMark } from "../../session/availability/StatusMark.tsx";
import { availabilityKindLabel, formatStatusExpiry } from "../../session/availability/statusTexts.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { BridgeBadge } from "../marks/BridgeBadge.tsx";
import { ContactProfileMenu } from "./ContactProfileMenu.tsx";
import { SharedGroupList } from "./SharedGroupList.tsx";
import { useContactIdentity } from "./useContactIdentity.ts";
import "./ContactDetailsPage.css";

export function ContactDetailsPage({ panel: { userId } }: { panel: DetailsPanel<"contact"> }) {
  const { navigation, contactPage, safety } = useApp().do;
  const { contactLabel, avatarSrc, externalProvider, isExternal, isAgent } = useContactIdentity(userId);
  const status = usePeerStatus(isAgent ? undefined : userId);
  const heading = useRef<HTMLHeadingElement>(null);
  // What had the focus has left the page with the thread.
  useEffect(() => heading.current?.focus({ preventScroll: true }), []);

  return (
    <div
      className="contactPage scrolls"
      data-tone={avatarTone(contactLabel, "dm")}
      onKeyDown={(event) => event.key === "Escape" && !event.defaultPrevented && navigation.closeDetailsPanel()}
    >
      <div className="detailsHero">
        <div className="detailsBar">
          <IconButton icon={ArrowLeftGlyph} label="Назад к чату" onClick={navigation.closeDetailsPanel} />
          {!isExternal && (
            <ContactProfileMenu
              onReport={() => safety.openReportDialog({ targetType: "user", targetId: userId, targetIsAI: false })}
              onBlock={() => void safety.blockUser(userId, contactLabel)}
            />
          )}
        </div>
        <AvatarWithPresenceDot title={contactLabel} src={avatarSrc} status={status} />
        <div className="detailsName">
          <h2 ref={heading} tabIndex={-1}>
            {contactLabel}
          </h2>
          <BridgeBadge provider={externalProvider} />
        </div>
        <p>{isAgent ? "AI-агент" : presenceLine(status)}</p>
        <div className="detailsAvailability" aria-live="polite" aria-atomic="true">
          {status && <Availability status={status} />}
        </div>
        <div className="detailsActions">
          <Button
            variant="primary"
            size="large"
            icon={SpeechGlyph}
            onClick={() => void contactPage.openContactDirectChat(userId)}
          >
            Написать
          </Button>
        </div>
      </div>
      <SharedGroupList userId={userId} />
    </div>
  );
}

function Availability({ status }: { status: PeerStatus }) {
  const message = status.message?.trim();
  const expiry = formatStatusExpiry(status);
  return (
    <>
      <p className="detailsStatus">
        <StatusMark status={status} />
        {onCallLabel(status) || availabilityKindLabel(status.kind)}
        {message && (
          <>
            {" · "}
            <bdi>{message}</bdi>
          </>
        )}
      </p>
      {expiry && <small>{expiry}</small>}
    </>
  );
}

function presenceLine(status: PeerStatus | undefined): string {
  if (!status) return "Недавно в сети";
  return status.online ? "В сети" : lastSeenText(status.last_seen_at ?? "").replace(/^б/, "Б");
}
