import { expect, onTestFinished, test } from "vitest";
import { PEOPLE, SAMPLE_ROOMS } from "../../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../../platform/messenger/sample/groupScripts.ts";
import { startClient, startServer, until } from "../../conversations/testing/runningClient.ts";
import { SpaceRooms } from "./SpaceRooms.ts";

const CREATE = "POST /v1/spaces/:id/rooms";

test("a room whose creation got no answer is made once, and a wrong code changes nothing", async () => {
  const { server } = await startServer();
  const { app } = await startClient(server);
  const list = new SpaceRooms(app, BANK_SPACE_ID);
  onTestFinished(list.watch());
  const names = () => list.store.getState().rooms?.map(({ name }) => name);
  await until(() => names()?.length === 2);

  const fault = server.faults.drop(CREATE, { lose: "answer" });
  const presses = [list.create("Онега"), list.create("Онега")];
  expect(await Promise.all(presses)).toEqual([true, false]);
  fault.remove();
  expect(names()).toEqual([SAMPLE_ROOMS.baikal.name, SAMPLE_ROOMS.ladoga.name, "Онега"]);
  expect(server.requests(CREATE)).toHaveLength(1);

  const outage = server.faults.drop("GET /v1/spaces/:id/rooms");
  expect(await list.create("Селигер")).toBe(true);
  expect(list.store.getState()).toMatchObject({ actionError: "", loadError: expect.stringMatching(/Нет связи/) });
  outage.remove();

  expect(await list.act(SAMPLE_ROOMS.ladoga.id, "enroll", { code: "WRONG" })).toBe(false);
  expect(list.store.getState()).toMatchObject({ busy: false, actionError: expect.stringMatching(/Код не подошёл/) });
  expect(await list.act(SAMPLE_ROOMS.ladoga.id, "disable")).toBe(true);
  expect(list.store.getState()).toMatchObject({ actionError: "", rooms: [{}, { enabled: false }, {}, {}] });
});

test("a room whose creation was never confirmed takes the next name, unless it is listed by then", async () => {
  const { server } = await startServer();
  const { app } = await startClient(server);
  const list = new SpaceRooms(app, BANK_SPACE_ID);
  const names = () => list.store.getState().rooms?.map(({ name }) => name);
  async function createUnheard(name: string) {
    server.faults.drop(CREATE, { lose: "answer", times: 1 });
    const silence = server.faults.drop("GET /v1/spaces/:id/rooms");
    expect(await list.create(name)).toBe(false);
    silence.remove();
  }
  await list.act(SAMPLE_ROOMS.ladoga.id, "disable");
  await createUnheard("Онегга");
  expect(await list.create("Онега")).toBe(true);
  await createUnheard("Кама");
  await list.act(SAMPLE_ROOMS.ladoga.id, "enable");
  expect(await list.create("Ока")).toBe(true);
  expect(names()?.slice(2)).toEqual(["Онега", "Кама", "Ока"]);
});

test("a new name waits when a colleague's, not read yet, would go with it", async () => {
  const { server } = await startServer();
  const { app } = await startClient(server);
  const list = new SpaceRooms(app, BANK_SPACE_ID);
  const { id, name } = SAMPLE_ROOMS.baikal;
  const stored = () => list.store.getState().rooms?.find((room) => room.id === id)?.name;
  await server.request(PEOPLE.marina.id, `PATCH /v1/spaces/${BANK_SPACE_ID}/rooms/${id}`, { name: "Онега" });
  expect(await list.rename(id, "Селигер", name)).toBe(false);
  expect(stored()).toBe("Онега");
  expect(await list.rename(id, "Селигер", "Онега")).toBe(true);
  expect(stored()).toBe("Селигер");
});
