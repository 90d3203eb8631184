import { expect, vi } from "vitest";
import type { Conference } from "../../client/records/conference.ts";
import { TEST_CAMERA } from "../../platform/roomMedia/findCamera.ts";
import { CHATS, PEOPLE, SAMPLE_ROOMS } from "../../platform/messenger/sample/facts.ts";
import { findProgram } from "../../scripts/chromium.ts";
import { expectMedia, watchMedia } from "../harness/callMedia.ts";
import { openChat } from "../harness/chatPage.ts";
import { clickAndLeave, pageWith, test } from "../harness/desktop.ts";
import { askRoom, openEquipment, registerRoom } from "../harness/room.ts";

const WAIT = { timeout: 30_000, interval: 200 };

test.skipIf(!findProgram("ffmpeg"))(
  "a computer becomes a room with a network camera, and goes dark when it is locked",
  async ({ startDesktop, server, openPerson }) => {
    const app = await startDesktop();
    await app.window();
    const personal = app.process();
    await app.controls.chooseInMenu("application", "Настроить этот ПК как переговорную");
    const question = await app.window(pageWith("Сделать этот компьютер переговорной?"));
    await clickAndLeave(question.page.getByRole("link", { name: "Сделать переговорной" }));
    await vi.waitUntil(() => app.process() !== personal, WAIT);
    let { page: room } = await app.window();
    await registerRoom(server, room);

    await openEquipment(server, room);
    await room.getByRole("button", { name: "Добавить RTSP-камеру" }).click();
    await room.getByLabel("Новое RTSP-подключение").fill(TEST_CAMERA);
    await room.getByLabel("Разрешённые IP-адреса или сети").fill("127.0.0.1/32");
    await room.getByLabel("Активная камера").selectOption("RTSP-камера");
    await room.getByRole("button", { name: "Проверить видео, звук и синхронизацию" }).click();
    await expect
      .poll(() => room.locator("video").evaluate((video: HTMLVideoElement) => video.videoWidth), WAIT)
      .toBe(1280);
    await room.getByRole("button", { name: "Завершить проверку" }).click();
    await room.getByRole("button", { name: "Закрыть настройки" }).click();

    const { page: his } = await openPerson(PEOPLE.pavel);
    await watchMedia(his);
    await openChat(his, CHATS.launch.title);
    await his.getByRole("button", { name: "Начать конференцию" }).click();
    await his.getByRole("button", { name: "Включить микрофон" }).waitFor();
    const { conference } = await server.request<{ conference: Conference }>(
      PEOPLE.pavel.id,
      `GET /v1/conversations/${CHATS.launch.id}/conference`,
    );
    const invitation = { room_id: SAMPLE_ROOMS.baikal.id, action: "invite" };
    await server.request(
      PEOPLE.pavel.id,
      `POST /v1/conference-sessions/${conference.active_session_id}/rooms`,
      invitation,
    );
    await room.getByRole("button", { name: "Принять и подключиться" }).click();
    await expectMedia(his, { sound: true, pictures: 1 });

    // Whoever locks the computer ends the room's part, and the page with its camera.
    await app.controls.firePowerEvent("lock-screen");
    await expectMedia(his, { sound: false, pictures: 0 });
    ({ page: room } = await app.window());
    const state = await askRoom(room, "state");
    expect(state).toMatchObject({ enrolled: true, accepted: false, config: { sources: [{ kind: "rtsp" }] } });
    expect(JSON.stringify(state)).not.toContain(TEST_CAMERA);
  },
);
