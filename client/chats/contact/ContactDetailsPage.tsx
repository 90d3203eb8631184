import { useEffect, useState } from "react";
import { lastSeenText } from "../../conversations/display/presenceTexts.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { AvatarWithPresenceDot } from "../../core/avatars/AvatarWithPresenceDot.tsx";
import { onCallLabel } from "../../core/avatars/presenceRules.ts";
import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ArrowLeftGlyph, InfoCircleGlyph, PhoneGlyph, SpeechGlyph, VideoCameraGlyph } from "../../look/icons/glyphs.ts";
import type { PeerStatus } from "../../records/status.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { usePeerStatus } from "../../session/availability/peers/peerStatuses.ts";
import { StatusMark } from "../../session/availability/StatusMark.tsx";
import { availabilityKindLabel, formatStatusExpiry } from "../../session/availability/statusTexts.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { useOnReconnect } from "../../frame/realtime/useOnReconnect.ts";
import { SharedContentTabs, type ContentTab } from "../details/SharedContentTabs.tsx";
import { DetailsStickyHeader } from "../details/DetailsStickyHeader.tsx";
import { EditPane } from "../details/EditPane.tsx";
import { useCollapsingDetailsHeader } from "../details/useCollapsingDetailsHeader.ts";
import { BridgeBadge } from "../marks/BridgeBadge.tsx";
import type { SharedTab } from "../shared/collectSharedContent.ts";
import { SharedContentCount, SharedContentPanel } from "../shared/SharedContentPanel.tsx";
import { SharedContentProvider } from "../shared/SharedContentProvider.tsx";
import { ContactInfoDialog } from "./ContactInfoDialog.tsx";
import { ContactProfileMenu } from "./ContactProfileMenu.tsx";
import { loadSharedGroups } from "./loadSharedGroups.ts";
import { SharedGroupList } from "./SharedGroupList.tsx";
import { sharedGroups } from "./sharedGroups.ts";
import { useContactIdentity } from "./useContactIdentity.ts";
import "../details/placeHero.css";
import "./ContactDetailsPage.css";

export function ContactDetailsPage({ panel: { userId, ...panel } }: { panel: DetailsPanel<"contact"> }) {
  const { navigation, contactPage, safety, calls } = useApp().do;
  const person = useContactIdentity(userId, panel.person);
  const { contactLabel, avatarSrc, isAgent } = person;
  const status = usePeerStatus(isAgent ? undefined : userId);
  const { heroRef, collapsed, showHero } = useCollapsingDetailsHeader();
  const [infoOpen, setInfoOpen] = useState(false);
  const presence = isAgent ? "AI-агент" : presenceLine(status);
  const write = () => void contactPage.openContactDirectChat(userId);

  return (
    <EditPane title="Контакт" hideHeader>
      <DetailsStickyHeader
        visible={collapsed}
        title={contactLabel}
        subtitle={status ? statusLabel(status) : presence}
        kind="dm"
        avatarSrc={avatarSrc}
        action="Написать"
        onBack={navigation.closeDetailsPanel}
        onTop={showHero}
        onAction={write}
      />
      <div ref={heroRef} className="placeHero contactHero canvas" data-tone={avatarTone(contactLabel, "dm")}>
        <div className="placeBar">
          <IconButton icon={ArrowLeftGlyph} label="Назад к чату" onClick={navigation.closeDetailsPanel} />
          <Button variant="quiet" icon={InfoCircleGlyph} aria-haspopup="dialog" onClick={() => setInfoOpen(true)}>
            О контакте
          </Button>
          {!person.isExternal && (
            <ContactProfileMenu
              onReport={() => safety.openReportDialog({ targetType: "user", targetId: userId, targetIsAI: false })}
              onBlock={() => void safety.blockUser(userId, contactLabel)}
            />
          )}
        </div>
        <AvatarWithPresenceDot title={contactLabel} src={avatarSrc} status={status} />
        <h2 tabIndex={-1}>
          {contactLabel} <BridgeBadge provider={person.externalProvider} />
        </h2>
        <p>{presence}</p>
        <div aria-live="polite" aria-atomic="true">
          {status && <Availability status={status} />}
        </div>
        <div className="placeActions">
          <Button variant="primary" icon={SpeechGlyph} onClick={write}>
            Написать
          </Button>
          {!person.isExternal && !isAgent && (
            <>
              <Button icon={PhoneGlyph} onClick={() => void calls.callPerson(userId, "audio")}>
                Звонок
              </Button>
              <Button icon={VideoCameraGlyph} onClick={() => void calls.callPerson(userId, "video")}>
                Видео
              </Button>
            </>
          )}
        </div>
      </div>
      <div className="detailsColumn">
        <SharedContentProvider conversationId={person.directChatId}>
          <ContactContent userId={userId} />
        </SharedContentProvider>
      </div>
      {infoOpen && <ContactInfoDialog userId={userId} person={person} onClose={() => setInfoOpen(false)} />}
    </EditPane>
  );
}

function ContactContent({ userId }: { userId: string }) {
  const app = useApp();
  const groups = useSlice(sharedGroups, (state) => state.sharedGroupsByUser[userId]);
  // A new chat may be a group of both.
  const chatCount = useSlice(conversationList, ({ byId }) => byId.size);
  useEffect(() => void loadSharedGroups(app, userId), [app, userId, chatCount]);
  useOnReconnect(() => void loadSharedGroups(app, userId));
  const tabs = [
    sharedTab("media", "Медиа", "Когда в диалоге появятся фото, видео, GIF или стикеры, они будут показаны здесь."),
    sharedTab("files", "Файлы", "Документы и другие файлы из переписки появятся в этом разделе."),
    sharedTab("links", "Ссылки", "Ссылки из сообщений появятся в этом разделе."),
    {
      id: "groups",
      label: "Группы",
      count: groups?.length,
      panel: <SharedGroupList userId={userId} groups={groups} />,
    },
  ];
  return <SharedContentTabs label="Контент контакта" tabs={tabs} />;
}

function sharedTab(id: SharedTab, label: string, emptyText: string): ContentTab {
  return {
    id,
    label,
    count: <SharedContentCount tab={id} />,
    panel: <SharedContentPanel tab={id} emptyText={emptyText} />,
  };
}

function Availability({ status }: { status: PeerStatus }) {
  const message = status.message?.trim();
  // An hour is read by one's own clock, the day of a return by the calendar of who returns.
  const expiry = formatStatusExpiry(status.kind === "away" ? { ...status, time_zone: undefined } : status);
  return (
    <p className="contactAvailability">
      <StatusMark status={status} />
      {statusLabel(status)}
      {message && (
        <>
          {" · "}
          <bdi>{message}</bdi>
        </>
      )}
      {expiry && <small>{expiry}</small>}
    </p>
  );
}

function statusLabel(status: PeerStatus): string {
  return onCallLabel(status) || availabilityKindLabel(status.kind);
}

function presenceLine(status: PeerStatus | undefined): string {
  if (!status) return "Недавно в сети";
  return status.online ? "В сети" : lastSeenText(status.last_seen_at ?? "").replace(/^б/, "Б");
}
