import { lazyView } from "../../frame/layout/lazyView.tsx";
import type { Feature } from "../../runtime/runtime.ts";

export const conferenceSideFeature: Feature = {
  conferenceSide: lazyView(async () => (await import("./ConferenceSidePanel.tsx")).ConferenceSidePanel),
};
