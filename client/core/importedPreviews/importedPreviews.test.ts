/*
 * Checks how the guard corrects cached and overtaken copies of an imported message, and when a
 * repair publishes the server's copy. The copies come from small factories that give them the same
 * ids, so the guard files them under one key. Each case makes its own guard, because previews,
 * events and request numbers build up in it.
 */
import { expect, test, vi } from "vitest";
import type { Attachment, Message } from "../../records/message.ts";
import { ImportedMediaPreviewGuard } from "./ImportedMediaPreviewGuard.ts";
import { repairImportedMessage } from "./repairImportedMessage.ts";

const attachment = (id: string, fields: Partial<Attachment> = {}) =>
  ({ id, kind: "image", filename: id, ...fields }) as Attachment;
/**
 * The provider matters: the guard passes over a message for which isImportedMessage is false.
 */
const imported = (...attachments: Attachment[]) =>
  ({ id: "m", conversation_id: "c", imported_from_provider: "telegram", attachments }) as Message;

const PREVIEW = attachment("preview");
const OTHER = attachment("other");
/**
 * The address holds the id of PREVIEW, which is what makes that attachment this video's preview.
 * BARE_VIDEO has the same id, so it counts as the same video without the address.
 */
const VIDEO = attachment("video", { kind: "video", thumbnail_url: "/v1/attachments/preview?v=1" });
const BARE_VIDEO = attachment("video", { kind: "video" });

test.each([
  ["no version hides the preview", undefined, [VIDEO, PREVIEW], [VIDEO]],
  ["a version without the preview hides it", [VIDEO], [VIDEO, PREVIEW], [VIDEO]],
  [
    "a version with the preview puts it back in its place",
    [VIDEO, PREVIEW, OTHER],
    [VIDEO, OTHER],
    [VIDEO, PREVIEW, OTHER],
  ],
  ["a version without the address takes it off the video", [BARE_VIDEO], [VIDEO, PREVIEW], [BARE_VIDEO]],
  ["a version without the video removes both", [OTHER], [VIDEO, PREVIEW, OTHER], [OTHER]],
])("for a cached copy, %s", (_, onServer, cached, shown) => {
  const guard = new ImportedMediaPreviewGuard();
  if (onServer) guard.acceptHistory([imported(...onServer)], guard.beginHistory());
  // With true, the cached copy is observed first. Where the server sent BARE_VIDEO, that is the
  // only way the guard learns that PREVIEW belongs to the video. The strict comparison also fails
  // on a thumbnail_url left behind as undefined.
  expect(guard.applyWindow([imported(...cached)], true)[0]?.attachments).toStrictEqual(shown);
});

test("messages that need no correction stay the same objects", () => {
  const guard = new ImportedMediaPreviewGuard();
  const page = [
    imported(VIDEO, PREVIEW),
    { ...imported(VIDEO, PREVIEW), id: "own", imported_from_provider: undefined },
  ];
  // Identity is compared here, of the list as well as its members.
  expect(guard.acceptHistory(page, guard.beginHistory())).toBe(page);
});

test.each(["an event", "a later request"])("a page that %s has overtaken gets the newer attachments", (by) => {
  const guard = new ImportedMediaPreviewGuard();
  // Has to be taken first: it holds request 1 and event revision 0. The event then gets revision
  // 1, or the later request number 2, and either one outranks this ticket.
  const slow = guard.beginHistory();
  if (by === "an event") guard.observe(imported(VIDEO));
  else guard.acceptHistory([imported(VIDEO)], guard.beginHistory());
  expect(guard.acceptHistory([imported(VIDEO, PREVIEW, OTHER)], slow)[0]?.attachments).toEqual([VIDEO]);
});

test.each<[string, Attachment[], (guard: ImportedMediaPreviewGuard) => void, boolean]>([
  ["a changed message", [VIDEO], () => {}, true],
  ["an unchanged one", [VIDEO, PREVIEW], () => {}, false],
  ["one that an event overtakes", [VIDEO], (guard) => guard.observe(imported(OTHER)), false],
  ["one of the previous account", [VIDEO], (guard) => guard.setAccount("boris"), false],
])("a repair of %s", async (_, onServer, whileSaving, repaired) => {
  const guard = new ImportedMediaPreviewGuard();
  const publish = vi.fn();
  const outcome = await repairImportedMessage(imported(VIDEO, PREVIEW), {
    guard,
    isActive: () => true,
    fetch: async () => ({ messages: guard.acceptHistory([imported(...onServer)], guard.beginHistory()) }),
    // Runs between the repair's two checks of the version, so an event or a change of account here
    // must stop the publishing that would follow.
    persist: async () => whileSaving(guard),
    publish,
  });
  // The result and the publishing must agree: [true, 1] or [false, 0].
  expect([outcome, publish.mock.calls.length]).toEqual([repaired, Number(repaired)]);
});
