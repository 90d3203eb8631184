import { useEffect } from "react";
import { findDetailsPage } from "../../../frame/navigation/navigationHandlers.ts";
import { VideoCameraGlyph } from "../../../look/icons/glyphs.ts";
import type { Conference } from "../../../records/conference.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { calls } from "../../state/callState.ts";
import { conferenceTitle } from "../../state/callTexts.ts";
import { conferences } from "../../state/conferenceState.ts";
import { isBusyTalking } from "../../state/conferences/ringingConference.ts";
import { InvitationBanner } from "./InvitationBanner.tsx";

export function ConferenceInvitationBanner({ conference }: { conference: Conference }) {
  const app = useApp();
  const isJoining = useSlice(conferences, (state) => state.joiningConferenceId !== "");
  // Both are asked about below.
  useSlice(calls, (state) => state.callsById);
  useSlice(conferences, (state) => state.list);
  // The page tells how the way in goes on, also when the connection is lost just then.
  useEffect(() => void findDetailsPage(app, "conference")?.Page.preload?.(), [app]);
  const handlers = app.do.conferences;
  const join = () => handlers.joinConference(conference.id, { invited: conference });
  return (
    <InvitationBanner
      icon={VideoCameraGlyph}
      isMeeting
      title="Вас приглашают в конференцию"
      text={conferenceTitle(conference) + (isBusyTalking(app) ? " · без звука, пока вы заняты" : "")}
      accept={{ label: "Войти", disabled: isJoining, run: join }}
      onDecline={() => handlers.dismissConferenceInvite(conference)}
    />
  );
}
