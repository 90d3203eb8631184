import { expect, test } from "vitest";
import type { CallPresence, MiniParticipantTile } from "../../../../shared/desktop/callPresence.ts";
import { miniControlsState, pickFeaturedTile } from "./miniCallRules.ts";

const CALL: CallPresence = {
  sessionType: "call",
  sessionId: "7",
  joined: true,
  incoming: false,
  microphoneMuted: false,
  cameraEnabled: false,
  screenSharing: false,
  screenShareLifecycleState: "idle",
};

function tile(id: string, changes?: Partial<MiniParticipantTile>): MiniParticipantTile {
  const quiet = { microphoneMuted: false, activeSpeaker: false, hasVideo: false, screenSharing: false };
  return { id, label: id, avatarUrl: "", ...quiet, ...changes };
}

const [featured, sharer] = [tile("featured", { featured: true }), tile("sharer", { screenSharing: true })];

test.each<[Partial<CallPresence>, string | undefined]>([
  [{ participantTiles: [featured, sharer] }, "screen-share of sharer"],
  [{ participantTiles: [{ ...sharer, isSelf: true }, featured] }, "camera of featured"],
  [{ participantTiles: [featured], incoming: true }, undefined],
  [{}, undefined],
])("the one picture (%#) goes to whoever matters most", (changes, expected) => {
  const featured = pickFeaturedTile({ ...CALL, ...changes });
  expect(featured ? `${featured.tileKind} of ${featured.sourceIdentity}` : undefined).toBe(expected);
});

test("a pending change shows where it is heading, and a share that recovers still counts as one", () => {
  const pending = { microphonePending: true, microphonePendingTargetMuted: true, cameraPending: true };
  const state = miniControlsState({
    ...CALL,
    ...pending,
    cameraEnabled: true,
    cameraPendingTargetEnabled: false,
    screenShareLifecycleState: "recovering_capture",
  });
  expect(state).toMatchObject({ isMuted: true, isCameraOn: false, isSharing: true, isResumable: false });
});
