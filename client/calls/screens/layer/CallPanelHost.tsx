import { useSlice } from "../../../runtime/context.ts";
import { calls } from "../../state/callState.ts";
import { conferences } from "../../state/conferenceState.ts";
import { CallSession } from "./CallSession.tsx";
import { ConferenceSession } from "./ConferenceSession.tsx";

/** One panel for the call or conference that this device is in. */
export function CallPanelHost({ sessionId }: { sessionId: string }) {
  const call = useSlice(calls, (state) => state.callsById[sessionId]);
  const conference = useSlice(conferences, ({ list }) => list.find(({ id }) => id === sessionId));
  if (call) return <CallSession call={call} />;
  return conference && <ConferenceSession conference={conference} />;
}
