import type { AppRuntime } from "../../runtime/runtime.ts";

export interface OwnProfileHandlers {
  openOwnProfile(): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    ownProfile: OwnProfileHandlers;
  }
}

declare module "../../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    profile: object;
  }
}

export function createOwnProfileHandlers(app: AppRuntime): OwnProfileHandlers {
  return {
    openOwnProfile() {
      app.do.status.setErrorText("");
      app.do.navigation.openDetailsPanel({ type: "profile" });
      void app.do.session.refreshOwnProfile();
    },
  };
}
