import { useEffect, useLayoutEffect, useRef } from "react";
import { refreshConferenceSnapshot } from "../../calls/state/conferences/conferenceIntake.ts";
import { hasConferenceChat } from "../../calls/state/conferences/conferenceRules.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { ChatGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import type { Conference } from "../../records/conference.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { MainThread } from "../../thread/MainThread.tsx";
import { openConferenceChat } from "./openConferenceChat.ts";

/** From here one goes nowhere: the chat has come to the call. */
const HEADING = { onNavigateBack: undefined, contextBackLabel: undefined, onContextBack: undefined };

/** The chat of a conference is the open conversation for as long as it shows here. */
export function ConferenceChat({ conference }: { conference: Conference }) {
  const app = useApp();
  const { id } = conference;
  const chatId = (hasConferenceChat(conference) && conference.chat_conversation_id) || "";
  const isOpen = useSlice(openConversation, ({ activeConversationId }) => activeConversationId === chatId);
  const frame = useRef<HTMLDivElement>(null);
  const isWriting = useRef(false);
  // Only now it still has the focus.
  useLayoutEffect(() => () => void (isWriting.current = frame.current?.contains(document.activeElement) === true), []);
  useEffect(() => {
    if (chatId) {
      const bringBack = openConferenceChat(app, chatId);
      // Whoever is in the middle of a word when the meeting ends goes on in its chat.
      return () => (isWriting.current ? app.do.navigation.showPhonePane("thread") : bringBack());
    }
    // It may have been made with the first meeting.
    void refreshConferenceSnapshot(app, id);
  }, [app, id, chatId]);

  if (!chatId) {
    return (
      <EmptyState
        icon={ChatGlyph}
        title="Чат конференции сейчас недоступен"
        text="Попробуйте открыть его ещё раз после обновления доступа."
      />
    );
  }
  if (!isOpen) {
    return (
      <EmptyState title="Загружаем чат конференции" text="Подготавливаем сообщения и composer для этого звонка.">
        <Spinner />
      </EmptyState>
    );
  }
  return (
    <div ref={frame} className="conferenceChat">
      <MainThread heading={HEADING} />
    </div>
  );
}
