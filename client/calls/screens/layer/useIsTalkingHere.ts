import { useApp, useSlice } from "../../../runtime/context.ts";
import { calls } from "../../state/callState.ts";
import { conferences } from "../../state/conferences/conferenceState.ts";
import { isTalkingHere } from "../../state/conferences/ringingConference.ts";

export function useIsTalkingHere(): boolean {
  const app = useApp();
  const read = () => isTalkingHere(app);
  const isInCall = useSlice(calls, read);
  return useSlice(conferences, read) || isInCall;
}
