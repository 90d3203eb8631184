/*
 * Runs SpaceRooms against the test server and follows its store through one long story: a double
 * press, an unreadable list, a refused code and a failure after leaving. The steps build on each
 * other, since each room made earlier is counted in later expectations.
 */
import { expect, onTestFinished, test } from "vitest";
import { SAMPLE_ROOMS } from "../../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../../platform/messenger/sample/groupScripts.ts";
import { startClient, startServer, until } from "../../conversations/testing/runningClient.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { SpaceRooms } from "./SpaceRooms.ts";

const CREATE = "POST /v1/spaces/:id/rooms";

test("two presses make one room, and a failure has one text, also for whoever has left", async () => {
  const { server } = await startServer();
  const { app } = await startClient(server);
  const list = new SpaceRooms(app, BANK_SPACE_ID);
  const leave = list.watch();
  onTestFinished(leave);
  const names = () => list.store.getState().rooms?.map(({ name }) => name);
  await until(() => names()?.length === 2);

  // The first call sets `busy` before it first waits, so the second finds it set and gives false
  // without a request.
  const presses = [list.create("Онега"), list.create("Онега")];
  expect(await Promise.all(presses)).toEqual([true, false]);
  expect(names()).toEqual([SAMPLE_ROOMS.baikal.name, SAMPLE_ROOMS.ladoga.name, "Онега"]);
  expect(server.requests(CREATE)).toHaveLength(1);

  // Only the reading fails here, so the creation still counts as done and the trouble appears as
  // `loadError`.
  const outage = server.faults.drop("GET /v1/spaces/:id/rooms");
  expect(await list.create("Селигер")).toBe(true);
  expect(list.store.getState()).toMatchObject({ actionError: "", loadError: expect.stringMatching(/загрузить/) });
  outage.remove();

  expect(await list.act(SAMPLE_ROOMS.ladoga.id, "enroll", { code: "WRONG" })).toBe(false);
  expect(list.store.getState()).toMatchObject({ busy: false, actionError: expect.stringMatching(/срок кода/) });
  expect(await list.act(SAMPLE_ROOMS.ladoga.id, "disable")).toBe(true);
  // Four rooms: the two samples, then the two made above, the second of which was made during the
  // outage.
  expect(list.store.getState()).toMatchObject({ actionError: "", rooms: [{}, { enabled: false }, {}, {}] });

  // Once nobody watches, the same text must also reach the status line.
  leave();
  expect(await list.act(SAMPLE_ROOMS.ladoga.id, "enroll", { code: "WRONG" })).toBe(false);
  expect(app.slice(statusLine).get().errorText).toMatch(/срок кода/);
});
