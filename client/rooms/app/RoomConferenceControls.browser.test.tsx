/*
 * Renders the conference controls in a real browser and checks which actions a press sends, with
 * what input, and which controls are blocked at that moment. The state and the flags are given as
 * props and `onAction` is a mock, so no host or server takes part. Focus and pointer behaviour are
 * tested here too, as they depend on how a browser treats disabled fields.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { RoomParticipant } from "../../../shared/rooms/roomRecords.ts";
import { participantOf } from "../testing/scriptedRoomHost.ts";
import { RoomConferenceControls } from "./RoomConferenceControls.tsx";
import "../../look/base.css";

const equipment = {
  cameras: [{ id: "wide", name: "Общий план", kind: "usb" as const }],
  selected_camera: "",
  microphone: "",
  speaker: "",
  volume: 0.5,
  layout: "grid" as const,
};

/**
 * A participant left out gives the form that asks for a meeting. The given props come last and so
 * override `busy`.
 */
async function showControls(participant?: RoomParticipant, props: { busy?: boolean; stopsLocally?: boolean } = {}) {
  const onAction = vi.fn();
  await render(
    <RoomConferenceControls state={{ participant, equipment }} busy={false} onAction={onAction} {...props} />,
  );
  return onAction;
}

/**
 * Every action on an existing participation carries these three values, so the expectations spread
 * them.
 */
const target = { session_id: "session", generation: 1, revision: 3 };
const button = (name: string) => page.getByRole("button", { name });

test("a source can be stopped and the meeting left while all else waits for the computer", async () => {
  // Revision 3 with 2 acknowledged blocks the controls, and so does `busy`. The microphone is on
  // and can still be stopped locally, while the camera is off, and turning it on has to wait.
  const unconfirmed = participantOf({ revision: 3, acknowledged_revision: 2, camera_enabled: false });
  const onAction = await showControls(unconfirmed, { busy: true, stopsLocally: true });
  await expect.element(page.getByText("Переговорная в конференции · Ожидаем подтверждения ПК")).toBeVisible();
  await expect.element(button("Включить камеру")).toBeDisabled();
  await expect.element(button("Повторить подключение камеры")).toBeDisabled();
  await expect.element(page.getByLabelText("Камера", { exact: true })).toBeDisabled();
  await button("Выключить микрофон").click();
  await button("Выйти из конференции").click();
  // Stopping goes out as "stop-input" with the source alone, not as "media" with both flags.
  expect(onAction.mock.calls).toEqual([
    ["stop-input", { ...target, source: "microphone" }],
    ["leave", target],
  ]);
});

test("from a tablet a source is changed only when the computer has caught up", async () => {
  await showControls(participantOf({ revision: 3, acknowledged_revision: 2 }));
  await expect.element(button("Выключить микрофон")).toBeDisabled();
  // This renders a second set of controls beside the first, which is why the lookups below take
  // the last match.
  const onAction = await showControls(participantOf({ revision: 3, acknowledged_revision: 3 }));
  await button("Выключить микрофон").last().click();
  const volume = page.getByLabelText("Громкость Велмо").last();
  // A press at the left edge sets the volume from 0.5 to 0. Tabbing away afterwards must not send
  // it again.
  await volume.click({ position: { x: 1, y: 10 } });
  await userEvent.tab();
  // "media" names both sources, so the untouched camera is sent as it was.
  expect(onAction.mock.calls).toEqual([
    ["media", { ...target, microphone_enabled: false, camera_enabled: true }],
    ["volume", { ...target, volume: 0 }],
  ]);
});

test("whoever sets the volume with the keyboard can go on when the computer has followed", async () => {
  const controls = (busy: boolean) => (
    <RoomConferenceControls state={{ participant: participantOf(), equipment }} busy={busy} onAction={() => {}} />
  );
  const { rerender } = await render(controls(false));
  const volume = page.getByLabelText("Громкость Велмо");
  volume.element().focus();
  // Busy disables the slider, and a disabled field loses the focus. Once it is enabled again the
  // focus has to return by itself.
  await rerender(controls(true));
  await expect.element(volume).not.toHaveFocus();
  await rerender(controls(false));
  await expect.element(volume).toHaveFocus();
});

test("a meeting is asked for by its link, and an invitation accepted with the sources that were chosen", async () => {
  const request = await showControls();
  await expect.element(button("Запросить подключение")).toBeDisabled();
  await page.getByLabelText("Ссылка или ID конференции").fill(" https://velmo.example/conference/1 ");
  await button("Запросить подключение").click();
  // The text goes out as typed, with its spaces. Trimming serves only to tell whether anything was
  // entered.
  expect(request).toHaveBeenCalledExactlyOnceWith("request", { target: " https://velmo.example/conference/1 " });

  const accept = await showControls(participantOf({ state: "invited", revision: 3 }));
  // Both boxes start checked, so one click leaves the microphone on and the camera off.
  await page.getByLabelText("Камера при подключении").click();
  await button("Принять и подключиться").click();
  const chosen = { microphone_enabled: true, camera_enabled: false };
  expect(accept).toHaveBeenCalledExactlyOnceWith("accept", { ...target, ...chosen });
});
