import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { StoredSession } from "../../shared/desktop/bridge.ts";
import type { Sender } from "../bridge/senderTrust.ts";
import { temporaryFolder } from "../testing/testHost.ts";
import { createOfficeSaves } from "./officeSaves.ts";

const ID = crypto.randomUUID();

const token = (session_id: string, serial = 1) =>
  `head.${Buffer.from(JSON.stringify({ sub: "anna", session_id, serial })).toString("base64url")}.signature`;
const login = (accessToken: string): StoredSession => ({ accessToken, refreshToken: "", user: { id: "anna" } });
const page = () => ({ senderFrame: { url: "app://renderer/index.html" } }) as Sender;

/** The user is about to save over a file that holds "old". */
function setUp() {
  const folder = temporaryFolder();
  const target = join(folder, "report.docx");
  writeFileSync(target, "old");
  const readSession = vi.fn((): StoredSession | null => login(token("first")));
  const choosePath = vi.fn(async (_name: string): Promise<string | null> => target);
  const saves = createOfficeSaves({ platform: "linux", readSession, choosePath });
  const event = page();
  return {
    ...{ folder, readSession, choosePath, event, cancel: saves.cancel },
    save: (change = {}) =>
      saves.save(event, { id: ID, token: token("first"), filename: "a", bytes: Buffer.from("new"), ...change }),
    files: () => readdirSync(folder).map((name) => readFileSync(join(folder, name), "utf8")),
  };
}

type Scene = ReturnType<typeof setUp>;

test.each<[string, (scene: Scene) => void, string]>([
  ["the token is refreshed", ({ readSession }) => readSession.mockReturnValue(login(token("first", 2))), "saved"],
  ["another window cancels", ({ cancel }) => cancel(page(), ID), "saved"],
  ["the page cancels", ({ cancel, event }) => cancel(event, ID), "cancelled"],
  ["the page is replaced", ({ event }) => Object.assign(event, page()), "cancelled"],
  ["the user signs in anew", ({ readSession }) => readSession.mockReturnValue(login(token("second"))), "cancelled"],
  [
    "the user signs out just before the rename",
    ({ readSession }) => readSession.mockReturnValueOnce(login(token("first"))).mockReturnValue(null),
    "cancelled",
  ],
])("when %s during a save", async (_what, meanwhile, outcome) => {
  const scene = setUp();
  const saving = scene.save();
  meanwhile(scene);
  expect([await saving, scene.files()]).toEqual([outcome, [outcome === "saved" ? "new" : "old"]]);
});

test("a request of another login, or a malformed one, opens no dialog", async () => {
  const { save, choosePath } = setUp();
  for (const other of [token("second"), "opaque", undefined]) expect(await save({ token: other })).toBe("cancelled");
  for (const change of [
    { id: "short" },
    { filename: 1 },
    { bytes: new Uint8Array() },
    { bytes: new Uint8Array(50 * 2 ** 20 + 1) },
  ]) {
    await expect(save(change)).rejects.toThrow("Invalid Office save request");
  }
  expect(choosePath).not.toHaveBeenCalled();
  await Promise.all([save(), expect(save()).rejects.toThrow("Invalid Office save request")]);
});

test("the proposed name cannot lead into another folder", async () => {
  const { save, choosePath } = setUp();
  choosePath.mockResolvedValue(null);
  for (const filename of ["../..\\a/Отчёт:1?\n.docx", "a/..", "a/"]) expect(await save({ filename })).toBe("cancelled");
  expect(choosePath.mock.calls.flat()).toEqual(["Отчёт_1__.docx", "document", "document"]);
});

test("a failed write leaves no temporary file, and does not tell the page the path", async () => {
  const { save, choosePath, folder } = setUp();
  mkdirSync(join(folder, "taken"));
  choosePath.mockResolvedValue(join(folder, "taken"));
  await expect(save()).rejects.toThrow(/^Could not save the Office original$/);
  expect(readdirSync(folder).sort()).toEqual(["report.docx", "taken"]);
});
