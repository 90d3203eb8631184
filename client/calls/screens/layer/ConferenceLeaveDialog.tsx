import { Button } from "../../../look/controls/Button.tsx";
import { Dialog } from "../../../look/overlays/Dialog.tsx";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { callView, closeEndChoice } from "../../state/callView.ts";
import { conferences } from "../../state/conferenceState.ts";

/** An organiser who hangs up may mean either. */
export function ConferenceLeaveDialog() {
  const app = useApp();
  const conferenceId = useSlice(callView, (view) => view.conferenceEndChoice);
  const conference = useSlice(conferences, ({ list }) => list.find(({ id }) => id === conferenceId));
  if (!conference) return null;
  const { id, title } = conference;
  const { leaveConference, endConference } = app.do.conferences;
  return (
    <Dialog
      title="Выйти из конференции?"
      label="Выход из конференции"
      onClose={() => closeEndChoice(app)}
      footer={
        <>
          <Button variant="danger" onClick={() => void endConference(id)}>
            Завершить для всех
          </Button>
          <Button data-autofocus onClick={() => void leaveConference(id)}>
            Выйти
          </Button>
        </>
      }
    >
      <p>
        Вы организатор{title && ` «${title}»`}. Можно выйти самому и оставить звонок активным для остальных, или
        завершить его для всех участников.
      </p>
    </Dialog>
  );
}
