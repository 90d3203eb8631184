import { vi } from "vitest";
import type { DesktopEvent } from "../../../shared/desktop/bridge.ts";
import type { RoomSnapshot } from "../../../shared/rooms/roomBridge.ts";
import type { RoomParticipant } from "../../../shared/rooms/roomRecords.ts";

type Answer = (input: never) => unknown;

/** Stands in for the host of a room's computer. An action without an answer succeeds with nothing. */
export function scriptedRoomHost(answers: Record<string, Answer> = {}) {
  const requests: [action: string, input: unknown][] = [];
  const listeners = new Set<(event: DesktopEvent) => void>();
  vi.stubGlobal("velmoDesktop", {
    publicAppUrl: "https://velmo.example",
    subscribe(listener: (event: DesktopEvent) => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    room: {
      active: true,
      async request(action: string, input: never) {
        requests.push([action, input]);
        return answers[action]?.(input) ?? null;
      },
    },
  });
  return {
    answers,
    /** What was asked, apart from what the page does all the time. */
    asked: (...quiet: string[]) => requests.filter(([action]) => !quiet.includes(action)),
    tell(event: DesktopEvent) {
      for (const listener of listeners) listener(event);
    },
  };
}

export function participantOf(change: Partial<RoomParticipant> = {}): RoomParticipant {
  return {
    session_id: "session",
    generation: 1,
    revision: 1,
    acknowledged_revision: 1,
    room_id: "baikal",
    state: "joined",
    microphone_enabled: true,
    camera_enabled: true,
    ...change,
  };
}

export function snapshotOf(change: Partial<RoomSnapshot> = {}): RoomSnapshot {
  return {
    name: "Байкал",
    enrolled: true,
    online: true,
    accepted: true,
    captureEpoch: 7,
    participant: participantOf(),
    commands: [],
    config: {
      sources: [
        { id: "wide", name: "Общий план", kind: "usb", deviceId: "camera-1", audioDelayMs: 0 },
        { id: "board", name: "У доски", kind: "usb", deviceId: "camera-2", audioDelayMs: 0 },
      ],
      selectedCamera: "wide",
      microphoneId: "",
      speakerId: "",
      displayId: "",
      volume: 0.7,
      layout: "grid",
    },
    ...change,
  };
}
