import { expect, test } from "vitest";
import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { viewerFeature } from "./feature.ts";
import { removalListeners } from "./removedMessages.ts";
import { attachmentViewer, type ViewerMediaItem } from "./viewerState.ts";

test.each([
  ["an earlier picture", "c", ["a"], "c"],
  ["the shown one", "b", ["b"], "c"],
  ["the shown one and all after it", "b", ["b", "c"], "a"],
])("a gallery that loses %s keeps its place", (_, shown, message_ids, expected) => {
  const app = createAppRuntime([viewerFeature]);
  const ids = ["a", "b", "c"];
  const items = ids.map((messageId) => ({ messageId }) as ViewerMediaItem);
  app.do.viewer.openViewer({ kind: "media", items, index: ids.indexOf(shown) });
  app.resource(removalListeners);
  const heard = [app, { payload: { message_ids } }, null] as unknown as Parameters<RealtimeEventHandler>;
  app.features.at(-1)?.events?.["messages.hidden"]?.(...heard);
  const { viewer } = app.slice(attachmentViewer).get();
  expect(viewer?.items[viewer.index]?.messageId).toBe(expected);
  expect(viewer?.items).toHaveLength(ids.length - message_ids.length);
});
