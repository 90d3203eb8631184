import { useMemo } from "react";
import { useUserFacts } from "../../../conversations/display/userFacts.ts";
import { conversationList } from "../../../conversations/list/conversationList.ts";
import type { Call } from "../../../records/call.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { contactDiscovery } from "../../../session/contacts/contactDiscovery.ts";
import type { ParticipantUpdate } from "../../engine/room/CallRoomHandle.ts";
import { callTitle } from "../../state/callTexts.ts";
import { closeCallPanel } from "../../state/callView.ts";
import { callInviteCandidates } from "./callInviteCandidates.ts";
import { CallSubtitle } from "./CallSubtitle.tsx";
import { FramedPanel } from "./FramedPanel.tsx";

export function CallSession({ call }: { call: Call }) {
  const app = useApp();
  const me = useUserFacts();
  const actions = useMemo(() => callActions(app, call.id), [app, call.id]);

  // Made anew when a chat comes or goes, not with every message that arrives during the call.
  const chatCount = useSlice(conversationList, (list) => list.conversations.length);
  const found = useSlice(contactDiscovery, ({ contactsResult }) => contactsResult?.matched_users);
  const inviteCandidates = useMemo(
    () => callInviteCandidates(chatCount > 0 ? app.slice(conversationList).get().conversations : [], me, found),
    [app, chatCount, me, found],
  );
  return (
    <FramedPanel
      {...actions}
      call={call}
      title={callTitle(call, me.userId)}
      subtitle={<CallSubtitle call={call} />}
      inviteCandidates={inviteCandidates}
    />
  );
}

function callActions(app: AppRuntime, callId: string) {
  const handlers = app.do.calls;
  return {
    onAnswer: (withVideo: boolean) => handlers.answerCall(callId, withVideo),
    onDecline: () => handlers.declineCall(callId),
    onLeave: () => void handlers.leaveCall(callId),
    onClose: () => closeCallPanel(app, callId),
    onAddParticipants: (userIds: readonly string[]) => void handlers.inviteCallParticipants(callId, userIds),
    onUpdateParticipant: (change: ParticipantUpdate) => void handlers.updateCallParticipantMedia(callId, change),
  };
}
