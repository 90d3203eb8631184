import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { RoomConfigInput } from "../../../shared/rooms/roomConfig.ts";
import { scriptedRoomHost, snapshotOf } from "../testing/scriptedRoomHost.ts";
import { EquipmentTest } from "./EquipmentTest.ts";
import { RoomEquipmentSetup } from "./RoomEquipmentSetup.tsx";
import "../../look/base.css";

const button = (name: string) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByLabelText(name, { exact: true });
const NETWORK_CAMERA = {
  ...snapshotOf().config,
  sources: [{ id: "board", name: "У доски", kind: "rtsp" as const, audioDelayMs: 240 }],
  selectedCamera: "board",
};

test("with an administrator's word a network camera is set up, and its address does not stay on the screen", async () => {
  const saved: RoomConfigInput[] = [];
  const snapshot = snapshotOf({ accepted: false, participant: null, mediaAvailable: true });
  let approved = false;
  scriptedRoomHost({
    displays: () => [],
    configure: () => ({ id: "grant", code: "PQ7M-4TXA" }),
    "configuration-status": () => ({ approved }),
    "save-configuration"({ config }: { config: RoomConfigInput }) {
      saved.push(config);
      const sources = config.sources.map(({ url: _url, destinations: _networks, ...known }) => known);
      return { ...snapshot, config: { ...config, sources } };
    },
  });
  await render(<RoomEquipmentSetup snapshot={snapshot} onClose={() => {}} />);
  await button("Получить код для администратора").click();
  await expect.element(page.getByText("PQ7M-4TXA")).toBeVisible();
  approved = true;

  for (const camera of ["Общий план", "У доски"]) {
    await page.getByRole("group", { name: camera }).getByRole("button", { name: "Удалить вход" }).click();
  }
  await expect.element(field("Активная камера")).toHaveValue("");
  await button("Добавить RTSP-камеру").click();
  await field("Новое RTSP-подключение").fill("rtsp://room:secret@10.0.0.7/main");
  await field("Разрешённые IP-адреса или сети").fill("10.0.0.7/32, 10.0.1.0/24\n");
  await expect.element(field("Разрешённые IP-адреса или сети")).toHaveValue("10.0.0.7/32, 10.0.1.0/24\n");
  await field("Активная камера").selectOptions("RTSP-камера");
  await button("Сохранить оборудование").click();
  await expect.element(page.getByText("Настройки сохранены.")).toBeVisible();
  expect(saved).toMatchObject([
    {
      selectedCamera: saved[0]?.sources[0]?.id,
      sources: [{ url: "rtsp://room:secret@10.0.0.7/main", destinations: ["10.0.0.7/32", "10.0.1.0/24"] }],
    },
  ]);
  await expect.element(field("Новое RTSP-подключение")).toHaveValue("");
  await expect.element(field("Разрешённые IP-адреса или сети")).toHaveValue("");
  await field("Название камеры").fill("У доски");
  await expect.element(page.getByText("Настройки сохранены.")).not.toBeInTheDocument();
  await button("Сохранить оборудование").click();
  await vi.waitFor(() => expect(saved).toHaveLength(2), 10_000);
  expect(saved[1]?.sources[0]).not.toHaveProperty("url");
  expect(saved[1]?.sources[0]).not.toHaveProperty("destinations");
});

test("an approval code that nobody has entered in time makes room for another", async () => {
  scriptedRoomHost({
    configure: () => ({ id: "grant", code: "PQ7M-4TXA" }),
    "configuration-status": () => ({ approved: false }),
  });
  await render(<RoomEquipmentSetup snapshot={snapshotOf({ accepted: false })} onClose={() => {}} />);
  await button("Получить код для администратора").click();
  await expect.element(page.getByText("PQ7M-4TXA")).toBeVisible();
  const now = performance.now.bind(performance);
  const clock = vi.spyOn(performance, "now").mockImplementation(() => now() + 301_000);
  onTestFinished(() => clock.mockRestore());
  await expect.element(button("Получить код для администратора"), { timeout: 10_000 }).toBeVisible();
});

test("a test names what is wrong with the camera, and gives back a permission that came too late", async () => {
  const allowed = Promise.withResolvers<void>();
  const host = scriptedRoomHost({
    preview: () => allowed.promise,
    "camera-start": () => ({ generation: 4, offer: "" }),
  });
  const say = (generation: number, status: string) =>
    host.tell({ channel: "room-media", payload: { generation, status } });
  const equipment = new EquipmentTest();
  const end = equipment.start(NETWORK_CAMERA, "grant");
  const error = () => equipment.store.getState().error;
  say(4, "camera_media_failed");
  say(3, "camera_codec_unsupported");
  allowed.resolve();
  await vi.waitFor(() => expect(error()).toMatch(/Видео камеры недоступно/), 10_000);
  say(3, "camera_configuration");
  say(4, "camera_authentication");
  expect(error()).toMatch(/отклонила учётные данные/);
  end();

  const late = Promise.withResolvers<void>();
  host.answers.preview = () => late.promise;
  const second = new EquipmentTest().start(NETWORK_CAMERA, "grant");
  await vi.waitFor(() => expect(host.asked().at(-1)?.[0]).toBe("preview"), 10_000);
  second();
  late.resolve();
  await vi.waitFor(() => expect(host.asked().at(-1)?.[0]).toBe("stop-preview"), 10_000);
});
