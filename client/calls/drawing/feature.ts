import { asText } from "../../../shared/untrusted.ts";
import type { Feature } from "../../runtime/runtime.ts";
import { notifyWhiteboardUpdated } from "./sheet/sheetNews.ts";

export const drawingFeature: Feature = {
  events: {
    "conference.whiteboard.updated": (_app, { payload }) => notifyWhiteboardUpdated(asText(payload?.session_id)),
  },
  catchUp: async () => notifyWhiteboardUpdated(),
};
