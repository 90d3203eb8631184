import { expect, vi } from "vitest";
import { CHATS, PEOPLE, SAMPLE_ROOMS } from "../../platform/messenger/sample/facts.ts";
import { pressInCall } from "../conferences/meetingPage.ts";
import { expectMedia, liveCaptures, watchMedia } from "../harness/callMedia.ts";
import { openChat } from "../harness/chatPage.ts";
import { clickAndLeave, test } from "../harness/desktop.ts";
import { openEquipment } from "../harness/room.ts";
import { button } from "../harness/screen.ts";
import { showSpaceRooms } from "./roomPages.ts";

const WAIT = { timeout: 30_000, interval: 200 };
const { baikal } = SAMPLE_ROOMS;

test("a room is registered, invited, seen and heard, steered from a tablet, and at last serves a person again", async ({
  startDesktop,
  server,
  openPerson,
}) => {
  const app = await startDesktop({ asRoom: true });
  let { page: room } = await app.window();
  const { page: his } = await openPerson(PEOPLE.pavel, { viewport: { width: 1440, height: 900 } });
  await watchMedia(his);
  await button(room, "Получить код регистрации").click();
  const code = await room.locator(".farCode").innerText();
  await showSpaceRooms(his, baikal.name);
  const card = his.getByRole("group", { name: baikal.name });
  await card.getByLabel("Код на экране ПК").fill(code);
  await card.getByRole("button", { name: "Подтвердить код" }).click();
  await room.getByRole("heading", { name: baikal.name }).waitFor();
  await expect.poll(() => card.getByLabel("Действие").inputValue()).toBe("authorize-configuration");
  await button(his, "К разделам пространства").click();
  await showSpaceRooms(his, baikal.name);
  expect(await card.getByLabel("Действие").inputValue()).toBe("authorize-configuration");

  await openEquipment(server, room);
  await button(room, "Найти микрофоны").click();
  await button(room, "Добавить USB-камеру").click();
  await room.getByLabel("Устройство").selectOption({ index: 1 });
  await room.getByLabel("Активная камера").selectOption("USB-камера");
  await button(room, "Сохранить оборудование").click();
  await room.getByText("Настройки сохранены.").waitFor();
  await button(room, "Закрыть настройки").click();

  await openChat(his, CHATS.launch.title);
  await button(his, "Начать конференцию").click();
  await pressInCall(his, "Пригласить участников");
  await button(his, "Пригласить комнату").click();
  await button(his, "Добавить переговорную").click();
  await his.getByLabel("Переговорная", { exact: true }).selectOption({ label: baikal.name });
  await button(his, "Пригласить комнату").click();
  await watchMedia(room);
  await button(room, "Принять и подключиться").click();
  await expectMedia(his, { sound: true, pictures: 1 });
  await pressInCall(his, "Включить видео");
  await expectMedia(room, { pictures: 1 });
  await his.getByRole("listitem", { name: baikal.name }).getByRole("button", { name: "Выключить микрофон" }).click();
  await button(room, "Включить микрофон").waitFor();
  await expectMedia(his, { sound: false, pictures: 1 });

  await room.getByText("Пульт на планшете").click();
  await button(room, "Показать код подключения").click();
  const pairingCode = await room.locator(".farCode").innerText();
  const { page: tablet } = await openPerson(null, { path: `/room-controller#code=${pairingCode}` });
  await button(tablet, "Связать с переговорной").click();
  await button(room, "Подтвердить этот планшет").click();
  await button(tablet, "Остановить камеру").click();
  await expectMedia(his, { pictures: 0 });
  expect(await liveCaptures(room)).toEqual([]);

  await button(room, "Показать экран").click();
  const picker = await app.window(new RegExp(encodeURIComponent("Что показать?")));
  await clickAndLeave(button(picker.page, "Экран 1"));
  await expectMedia(his, { pictures: 1 });
  await button(tablet, "Выйти из конференции").click();
  await expectMedia(his, { pictures: 0 });

  await app.stop();
  const again = await startDesktop({ profileDir: app.profileDir });
  ({ page: room } = await again.window());
  await room.getByText("Ожидает приглашения").waitFor();
  await openEquipment(server, room);
  await room.getByText("Снять регистрацию ПК").click();
  const asRoom = again.process();
  await clickAndLeave(button(room, "Снять регистрацию и выйти"));
  await vi.waitUntil(() => again.process() !== asRoom, WAIT);
  const personal = await again.window();
  await personal.page.getByLabel("Номер телефона", { exact: true }).waitFor();
}, 300_000);
