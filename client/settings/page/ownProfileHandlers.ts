import type { AppRuntime } from "../../runtime/runtime.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { profileForm } from "../../session/profileForm/profileForm.ts";

export interface OwnProfileHandlers {
  openOwnProfile(): void;
  /** Drops the names and the photo that were not saved, and the error that was shown about them. */
  resetProfileDraft(): void;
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
    resetProfileDraft() {
      const form = app.slice(profileForm);
      form.set({ firstNameInput: null, lastNameInput: null });
      if (form.get().avatarDraft) void app.do.profileForm.setProfilePhotoDraft(null);
      app.do.status.setErrorText("");
    },
    openOwnProfile() {
      app.slice(navigation).set({ sidePage: null });
      app.do.status.setErrorText("");
      app.do.navigation.openDetailsPanel({ type: "profile" });
    },
  };
}
