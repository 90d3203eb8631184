import { isDesktop } from "../../core/desktop/bridge.ts";
import { onDemand } from "../../frame/onDemand.ts";
import { later } from "../../runtime/later.ts";
import type { Feature } from "../../runtime/runtime.ts";

export interface DesktopHandlers {
  installUpdate(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    desktop: DesktopHandlers;
  }
}

export const desktopFeature: Feature = {
  ...onDemand("desktop", {
    when: isDesktop,
    async load() {
      const { followHost } = await import("./followHost.ts");
      return { effects: [{ id: "followHost", inputs: () => [], run: followHost }] };
    },
  }),
  handlers: { desktop: later(async () => (await import("./followHost.ts")).createDesktopHandlers) },
};
