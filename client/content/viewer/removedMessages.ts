import { payloadOf } from "../../frame/realtime/payloads.ts";
import { isVisibleMessage, type Message } from "../../records/message.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { attachmentViewer, type ViewerMediaItem } from "./viewerState.ts";

/** What is deleted leaves the open viewer. The listeners join with the first viewer, so a start does not carry them. */
export const removalListeners = defineResource("viewerRemovals", "device", (app) => {
  app.add({
    events: {
      "message.updated"(_, event) {
        const message = payloadOf<Message>(event, "id");
        if (!isVisibleMessage(message)) dropItems(app, ({ messageId }) => messageId === message.id);
      },
      "messages.hidden"(_, event) {
        const { message_ids = [] } = payloadOf<{ message_ids?: string[] }>(event);
        dropItems(app, ({ messageId }) => message_ids.includes(messageId));
      },
    },
  });
  return true;
});

/** A gallery goes on with the next picture that is left, or else with the last. */
function dropItems(app: AppRuntime, isGone: (item: ViewerMediaItem) => boolean): void {
  const { viewer } = app.slice(attachmentViewer).get();
  if (!viewer?.items.some(isGone)) return;
  const items = viewer.items.filter((item) => !isGone(item));
  if (items.length === 0) {
    app.do.viewer.closeViewer();
    return app.do.status.setNotice("Сообщение с этим вложением удалено.");
  }
  const index = viewer.index - viewer.items.slice(0, viewer.index).filter(isGone).length;
  app.do.viewer.openViewer({ ...viewer, items, index: Math.min(index, items.length - 1) });
}
