import type { AppRuntime } from "../../runtime/runtime.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { profileForm, setProfileNameFields } from "../../session/profileForm/profileForm.ts";
import { currentSession } from "../../session/sessionState.ts";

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
  const place = app.slice(navigation);

  function resetProfileDraft() {
    const session = currentSession(app);
    if (session) setProfileNameFields(app, session.user);
    if (app.slice(profileForm).get().avatarDraft) void app.do.profileForm.setProfilePhotoDraft(null);
    app.do.status.setErrorText("");
  }

  return {
    resetProfileDraft,
    openOwnProfile() {
      place.set({ sidePage: null });
      // A second press must not wipe a name that is being typed.
      if (place.get().detailsPanel?.type !== "profile") resetProfileDraft();
      app.do.navigation.openDetailsPanel({ type: "profile" });
    },
  };
}
