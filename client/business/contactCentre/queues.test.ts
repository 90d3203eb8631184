import { expect, test } from "vitest";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../../platform/messenger/sample/groupScripts.ts";
import { QUEUES } from "../../../platform/messenger/resources/clientService/sampleQueues.ts";
import { startServer } from "../../conversations/testing/runningClient.ts";
import type { ClientServiceQueue } from "../../records/clientService.ts";
import type { SpaceFolder } from "../../records/folder.ts";
import { changeQueues, readQueues } from "./queueRequests.ts";
import { centreFolders, enabledQueues, lineOrder, movedLines, parseMinutes, publicLines } from "./queueRules.ts";

const LIST = "GET /v1/client-service/spaces/:id/queues";
const WRITE = "PATCH /v1/client-service/spaces/:id/queues/:folder";

function folder(title: string): SpaceFolder {
  return { folder: { id: title, space_id: "space", title } };
}

function queue(title: string, settings: Partial<ClientServiceQueue> = {}): ClientServiceQueue {
  return { space_folder_id: title, enabled: true, ...settings };
}

function line(title: string, order?: number, publicTitle = ""): ClientServiceQueue {
  return queue(title, { public_enabled: true, public_sort_order: order, public_title: publicTitle });
}

test("a change of one setting keeps all others, even those that the page has no field for", async () => {
  const { server } = await startServer();
  const { accessToken } = server.mintSession(PEOPLE.pavel.id);
  const acquiring = async () =>
    (await readQueues(accessToken, BANK_SPACE_ID)).find(
      ({ space_folder_id }) => space_folder_id === QUEUES.acquiring.id,
    );
  const before = await acquiring();
  expect(before).toMatchObject({ skills: ["терминалы", "возвраты"], public_enabled: true });
  const change = () =>
    changeQueues(accessToken, BANK_SPACE_ID, () => [[QUEUES.acquiring.id, { public_enabled: false }]]);

  server.faults.refuse(LIST, { times: 1 });
  await expect(change()).rejects.toThrow();
  expect(server.requests(WRITE)).toEqual([]);
  await change();
  expect(await acquiring()).toEqual({ ...before, public_enabled: false });
});

test("lines stand by their order, then by the name that visitors see, and a drop numbers them anew", () => {
  const folders = ["Ипотека", "Поддержка", "Эквайринг"].map(folder);
  const stored = [line("Эквайринг", 0, "Бизнесу"), line("Поддержка"), line("Ипотека", 0, "Ёлки")];
  const lines = publicLines(enabledQueues(folders, stored));
  const titles = lines.map((one) => one.folder.folder.title);
  expect(titles).toEqual(["Эквайринг", "Ипотека", "Поддержка"]);
  expect([...(movedLines(lines, "Поддержка", "Эквайринг") ?? [])]).toEqual([
    ["Поддержка", 10],
    ["Эквайринг", 20],
    ["Ипотека", 30],
  ]);
  expect([...(movedLines(lines, "Эквайринг", "Поддержка") ?? [])].map(([id]) => id)).toEqual([
    "Ипотека",
    "Поддержка",
    "Эквайринг",
  ]);
  expect([movedLines(lines, "Ипотека", "Ипотека"), movedLines(lines, "чужая", "Ипотека")]).toEqual([null, null]);
});

test.each([
  { what: "the first line", stored: [queue("а")], order: 10 },
  { what: "a further line", stored: [queue("а"), line("б", 30), line("в")], order: 40 },
  { what: "a line that returns", stored: [queue("а", { public_sort_order: 20 }), line("б", 30)], order: 20 },
  { what: "a line that is edited", stored: [line("а", 0), line("б", 30)], order: 0 },
])("$what gets the place $order", ({ stored, order }) => expect(lineOrder(stored, "а")).toBe(order));

test("a deleted folder is no queue and no archive, and a shared archive names both of its queues", () => {
  const stored = [
    queue("Поддержка", { resolved_archive_folder_id: "Архив" }),
    queue("Ипотека", { resolved_archive_folder_id: "Архив" }),
    queue("Премиум", { resolved_archive_folder_id: "удалена" }),
    queue("удалена"),
    queue("Выключена", { enabled: false }),
  ];
  const folders = ["Поддержка", "Ипотека", "Премиум", "Архив", "Выключена", "Розница"].map(folder);
  const queues = enabledQueues(folders, stored);
  expect(queues.map(({ settings }) => settings.resolved_archive_folder_id)).toEqual(["Архив", "Архив", ""]);
  const rows = centreFolders(folders, queues).map((row) => [row.folder.folder.title, row.archiveOf.join()]);
  expect(rows).toEqual([
    ["Поддержка", ""],
    ["Ипотека", ""],
    ["Премиум", ""],
    ["Архив", "Поддержка,Ипотека"],
  ]);
});

test("terms that make no sense become the usual ones", () => {
  expect(["", "0", "-5", "скоро", "90.5", "15"].map((text) => parseMinutes(text, 60))).toEqual([
    60, 60, 60, 60, 90, 15,
  ]);
});
