import { memo } from "react";
import { CallButtons } from "../../calls/screens/CallButtons.tsx";
import { ChatMenuButton } from "../../chats/menu/ChatMenuButton.tsx";
import { MemoButton } from "../../chats/memo/MemoButton.tsx";
import { OrganiserButton } from "../../chats/organiser/OrganiserButton.tsx";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { AvatarWithPresenceDot } from "../../core/avatars/AvatarWithPresenceDot.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ArrowLeftGlyph, ReplyGlyph } from "../../look/icons/glyphs.ts";
import { TypingDots } from "../../look/status/TypingDots.tsx";
import { type ThreadHeading, ThreadHeadingContext, ThreadSubjectContext, useThreadInput } from "../threadInputs.ts";
import { ThreadParts } from "../threadParts.tsx";
import { keepCaret } from "../useWritingOn.ts";
import { HeaderModeButton } from "./HeaderModeButton.tsx";
import "./ThreadHeader.css";

export const ThreadHeader = memo(function ThreadHeader() {
  const { activeConversation } = useThreadInput(ThreadSubjectContext);
  const heading = useThreadInput(ThreadHeadingContext);
  const {
    title,
    avatarSrc,
    peerStatus: status,
    navigateBackLabel = "Назад",
    onNavigateBack,
    onHeaderIdentityClick,
  } = heading;
  const availability = status?.message?.trim();
  return (
    <header className="threadHeader" onMouseDown={keepCaret}>
      {onNavigateBack && <IconButton icon={ArrowLeftGlyph} label={navigateBackLabel} onClick={onNavigateBack} />}
      {heading.onContextBack && (
        <IconButton
          // Two like arrows side by side would not tell their ways apart.
          icon={onNavigateBack ? ReplyGlyph : ArrowLeftGlyph}
          label={heading.contextBackLabel ?? "Назад"}
          onClick={heading.onContextBack}
        />
      )}
      <div className="threadIdentity">
        <AvatarWithPresenceDot
          title={heading.avatarTitle ?? title}
          kind={heading.avatarKind}
          src={avatarSrc}
          status={status}
        />
        <div className="threadTitles">
          <div className="threadTitle">
            <h2>{title}</h2>
            <ThreadParts place="header" />
          </div>
          <p
            className="threadSubtitle"
            aria-live={activeConversation?.type === "dm" ? "polite" : "off"}
            aria-atomic="true"
          >
            {baseLine(heading)}
            {availability && (
              <span className="threadAvailability">
                · <bdi>{availability}</bdi>
              </span>
            )}
          </p>
        </div>
        {onHeaderIdentityClick && (
          <button type="button" title={title} aria-label={`Открыть данные: ${title}`} onClick={onHeaderIdentityClick} />
        )}
      </div>
      {activeConversation && (
        <HeaderModeButton>
          <CallButtons chat={activeConversation} />
        </HeaderModeButton>
      )}
      {activeConversation && <MemoButton key={`memo ${activeConversation.id}`} chat={activeConversation} />}
      {activeConversation && <OrganiserButton chat={activeConversation} />}
      {activeConversation && <ChatMenuButton key={activeConversation.id} chat={activeConversation} />}
    </header>
  );
});

function baseLine({ statusLabel, typingLabel, spaceMeta, subtitle }: ThreadHeading) {
  if (statusLabel) return <span>{statusLabel}</span>;
  if (typingLabel) {
    return (
      <>
        <TypingDots />
        <span className="threadTyping">{typingLabel}</span>
      </>
    );
  }
  if (!spaceMeta) return <span>{subtitle}</span>;
  return (
    <>
      <Avatar
        kind="space"
        title={spaceMeta.title.trim().charAt(0) || "П"}
        fullName={spaceMeta.title}
        src={spaceMeta.avatarSrc}
      />
      <span>{subtitle ? `${spaceMeta.title} · ${subtitle}` : spaceMeta.title}</span>
    </>
  );
}
