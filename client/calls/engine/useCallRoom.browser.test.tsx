import { Room } from "livekit-client";
import { StrictMode } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { releaseAllCallRooms } from "./room/callRoomRegistry.ts";
import { mediaClient } from "./room/mediaClient.ts";
import { useCallRoom } from "./useCallRoom.ts";

function Panel({ callId }: { callId: string }) {
  // Every input is a new object at every render.
  return useCallRoom({
    call: { id: callId, kind: "audio", status: "active", created_by: "me", participants: [], join_token: callId },
    currentUserId: "me",
    currentDeviceId: "laptop",
    liveKitUrl: "wss://media.example",
    visibleVideoIdentities: ["anna:laptop"],
    onUpdateParticipant: () => {},
  }).roomState;
}

test("a view that is mounted anew keeps its room, and one that turns to another call leaves it at once", async () => {
  const log: string[] = [];
  vi.stubGlobal("velmoDesktop", {});
  vi.spyOn(mediaClient, "createRoom").mockImplementation(() => {
    const room = new Room();
    return Object.assign(room, {
      prepareConnection: async () => {},
      async connect(_address: string, token: string) {
        log.push(`connect ${token}`);
        Object.assign(room, { state: "connected", disconnect: async () => void log.push(`leave ${token}`) });
      },
    });
  });
  const container = document.createElement("div");
  const root = createRoot(container);
  onTestFinished(() => {
    root.unmount();
    releaseAllCallRooms();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
  const show = (view: string, callId: string) =>
    flushSync(() =>
      root.render(
        <StrictMode>
          <Panel key={view} callId={callId} />
        </StrictMode>,
      ),
    );

  show("full", "first");
  await expect.poll(() => container.textContent).toBe("connected");
  show("floating", "first");
  expect(container.textContent).toBe("connected");
  show("floating", "second");
  expect(log).toEqual(["connect first", "leave first", "connect second"]);
});
