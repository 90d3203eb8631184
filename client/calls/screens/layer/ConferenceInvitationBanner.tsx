import { Button } from "../../../look/controls/Button.tsx";
import { VideoCameraGlyph } from "../../../look/icons/firstGlyphs.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { calls, callSigns } from "../../state/callState.ts";
import { conferenceTitle } from "../../state/callTexts.ts";
import { conferences } from "../../state/conferences/conferenceState.ts";
import { isBusyTalking } from "../../state/conferences/ringingConference.ts";
import "./ConferenceInvitationBanner.css";

/** Over the whole shell, since the user may be anywhere when a meeting calls. */
export function ConferenceInvitationBanner() {
  const app = useApp();
  const conference = useSlice(callSigns, (signs) => signs.ringingConference);
  const isJoining = useSlice(conferences, (state) => state.joiningConferenceId !== "");
  // Both are asked about below.
  useSlice(calls, (state) => state.callsById);
  useSlice(conferences, (state) => state.list);
  if (!conference) return null;
  const handlers = app.do.conferences;
  return (
    <section className="conferenceInvitation" role="alert">
      <span className="conferenceMark">
        <VideoCameraGlyph size={20} />
      </span>
      <p>
        <strong>Вас приглашают в конференцию</strong>
        <span>
          {conferenceTitle(conference)}
          {isBusyTalking(app) && " · без звука, пока вы заняты"}
        </span>
      </p>
      <Button variant="quiet" onClick={() => void handlers.dismissConferenceInvitation(conference)}>
        Отклонить
      </Button>
      <Button
        variant="primary"
        disabled={isJoining}
        onClick={() => void handlers.joinConference(conference.id, { invited: conference })}
      >
        Войти
      </Button>
    </section>
  );
}
