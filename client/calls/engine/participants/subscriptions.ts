import { type RemoteParticipant, type Room, Track } from "livekit-client";
import { policyAllowsSubscription } from "../policy/roomPolicy.ts";

/** A conference subscribes to nothing by itself, not even to sound. */
export function applyRemoteSubscriptions(room: Room, participant: RemoteParticipant, cameraWanted: boolean): void {
  for (const publication of participant.trackPublications.values()) {
    const { kind, source } = publication;
    const wanted =
      kind === Track.Kind.Audio || source === Track.Source.ScreenShare || (kind === Track.Kind.Video && cameraWanted);
    const allowed = policyAllowsSubscription(room, participant.identity, source, wanted);
    // `isDesired` would also be true while no wish has been sent at all.
    if (publication["subscribed"] !== allowed) publication.setSubscribed(allowed);
  }
}
