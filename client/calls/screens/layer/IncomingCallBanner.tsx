import { PhoneFillGlyph } from "../../../look/icons/glyphs.ts";
import type { Call } from "../../../records/call.ts";
import { useApp } from "../../../runtime/context.ts";
import { currentUserId } from "../../../session/login.ts";
import { callTitleWithKind } from "../../state/callTexts.ts";
import { InvitationBanner } from "./InvitationBanner.tsx";

export function IncomingCallBanner({ call }: { call: Call }) {
  const app = useApp();
  return (
    <InvitationBanner
      icon={PhoneFillGlyph}
      isMeeting={false}
      title="Входящий звонок"
      text={callTitleWithKind(call, currentUserId(app))}
      accept={{ label: "Ответить", run: () => app.do.calls.answerCall(call.id, false) }}
      onDecline={() => app.do.calls.declineCall(call.id)}
    />
  );
}
