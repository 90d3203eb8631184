import { useMemo } from "react";
import { lazyView } from "../../../frame/layout/lazyView.tsx";
import { TextButton } from "../../../look/controls/Button.tsx";
import { Banner } from "../../../look/status/Banner.tsx";
import { MISSING_CODE_ADVICE } from "../../../runtime/later.ts";
import { UntouchedSheet } from "../../drawing/sheet/UntouchedSheet.tsx";
import { listCallEndpoints } from "../../engine/participants/callEndpoints.ts";
import { useCallPanel } from "./model/CallPanelModel.ts";

const DrawingSessions = lazyView(
  async () => (await import("../../drawing/drawingViews.ts")).DrawingSessions,
  null,
  (retry) => (
    <Banner variant="warning" action={<TextButton onClick={retry}>Повторить</TextButton>}>
      Не удалось загрузить рисование. {MISSING_CODE_ADVICE}
    </Banner>
  ),
);

/** Holds what is drawn in this call, however the call is shown: others may depend on this device for the marks. */
export function DrawingHolder() {
  const { props, room, drawing } = useCallPanel();
  const { sheetSessionId: sessionId, takeAnnotations, setSheet } = drawing;
  const usersByIdentity = useMemo(
    () => new Map(listCallEndpoints(props.call).map(({ livekit_identity, user_id }) => [livekit_identity, user_id])),
    [props.call],
  );
  if (!drawing.isAwake) return sessionId && <UntouchedSheet sessionId={sessionId} onSheet={drawing.wake} />;
  const sheet = { sessionId, room: room.annotationRoom, usersByIdentity, onSession: setSheet };
  return (
    <DrawingSessions screen={{ screen: drawing.screen, onSession: takeAnnotations }} sheet={sessionId ? sheet : null} />
  );
}
