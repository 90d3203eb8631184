import { useEffect } from "react";
import { canCallChat, isServiceQueueChat } from "../../conversations/display/serviceChats.ts";
import { spaceList } from "../../conversations/list/conversationList.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { lazyExtra } from "../../frame/layout/lazyView.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { PhoneGlyph, VideoCameraGlyph } from "../../look/icons/glyphs.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { conferenceOfChat, mayStartInChannel } from "../state/conferences/chatConferenceRules.ts";
import { conferences } from "../state/conferenceState.ts";
import { usePress } from "./usePress.ts";

const AttendanceBadge = lazyExtra(async () => (await import("./AttendanceBadge.tsx")).AttendanceBadge);

/** In a call the camera is turned on from within; a space's group meets in its conference, but not with a client. */
export function CallButtons({ chat }: { chat: ConversationSummary }) {
  const app = useApp();
  const { type, calls_enabled, space_id } = chat;
  const canCall = useSlice(serviceQueues, (queues) => canCallChat(queues, chat));
  const [isCalling, call] = usePress(() => app.do.calls.startConversationCall("audio", chat.id));
  const [isCallingWithVideo, callWithVideo] = usePress(() => app.do.calls.startConversationCall("video", chat.id));
  if (calls_enabled === false) return null;
  if (space_id && !isServiceQueueChat(chat) && (type === "group" || type === "channel"))
    return <ConferenceButton chat={chat} />;
  if (!canCall) return null;
  return (
    <>
      <IconButton icon={PhoneGlyph} label="Начать аудиозвонок" busy={isCalling} onClick={call} />
      {type === "telephony_dm" && (
        <IconButton
          icon={VideoCameraGlyph}
          label="Начать видеозвонок"
          busy={isCallingWithVideo}
          onClick={callWithVideo}
        />
      )}
    </>
  );
}

function ConferenceButton({ chat }: { chat: ConversationSummary }) {
  const app = useApp();
  const me = useUserFacts();
  const conference = useSlice(conferences, ({ list }) => conferenceOfChat(chat, list, me));
  const running = conference?.status === "ongoing" ? conference : undefined;
  const isKnown = conference !== undefined;
  useEffect(() => {
    if (isKnown) return;
    import("../state/conferences/lookUpChatConference.ts").then(
      ({ lookUpChatConference }) => lookUpChatConference(app, chat.id),
      (error: unknown) => console.warn("[conferences] the look-up did not load", error),
    );
  }, [app, chat.id, isKnown]);
  const isJoining = useSlice(conferences, (state) => state.joiningConferenceId !== "");
  const mayStart = useSlice(spaceList, (list) => chat.type === "group" || mayStartInChannel(chat, list, me.userId));
  if (!running && !mayStart) return null;
  return (
    <IconButton
      icon={VideoCameraGlyph}
      className={running && "conferenceJoin"}
      label={running ? "Присоединиться к конференции" : "Начать конференцию"}
      busy={isJoining}
      onClick={() => void app.do.conferences.startGroupConferenceCall(chat.id)}
    >
      {running && <AttendanceBadge conference={running} />}
    </IconButton>
  );
}
