/*
 * Saves the user's own names and photo on the server and folds each answer into the session held
 * at that moment. A save goes through the name request, then the photo upload if there is one,
 * then a closing step that differs between signing up and a later edit. Nothing is kept here
 * between calls: the session and the sign-in step live in the session slice, and messages go to
 * the status handlers. After each wait the login is compared again, so an answer that comes too
 * late changes no other session.
 */
import { apiUpdateOwnProfile, apiUploadProfilePhoto } from "../../core/endpoints/profile.ts";
import { convertHeicToJpeg } from "../../core/media/heic.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { AuthSession, OwnProfile } from "../../records/session.ts";
import { personName, type UserProfile } from "../../records/user.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { isSameUserSession, settingsOfProfile } from "../record/sessionRecordRules.ts";
import { currentSession, sessionState } from "../sessionState.ts";
import type { ProfileForm } from "./useProfileForm.ts";

export interface ProfileFormHandlers {
  /**
   * Saves the names and the chosen photo; tells whether all of it worked. A page that is to `stayOpen` gets the failure
   * itself, and shows it.
   */
  saveProfile(form: ProfileForm, options?: { stayOpen?: boolean }): Promise<boolean>;
  /** The form gets it as it can be shown. */
  setProfilePhotoDraft(file: File, choose: (photo: File) => void): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    profileForm: ProfileFormHandlers;
  }
}

export function createProfileFormHandlers(app: AppRuntime): ProfileFormHandlers {
  const { status } = app.do;

  /** Applies an answer to the session as it is now, which may have new tokens or settings since the request. */
  function applyReply(session: AuthSession, reply: OwnProfile): AuthSession {
    const latest = currentSession(app);
    // Throwing skips the rest of the save, the photo upload included. The catch in `saveProfile`
    // then meets the same mismatch and returns false without a message.
    if (!isSameUserSession(latest, session)) throw new Error("Session changed");
    return app.do.session.applySessionSettings(latest, settingsOfProfile(latest.user, reply));
  }

  async function finish(session: AuthSession, stayOpen: boolean) {
    if (app.slice(sessionState).get().authStep !== "profile") {
      status.setStatusText("Профиль обновлен.");
      if (!stayOpen) app.do.navigation.closeDetailsPanel();
      return;
    }
    // The contacts come before the change of step: a rejection here would reach the catch in
    // `saveProfile` and leave the user on the profile step, free to try again.
    await app.do.contacts.loadContacts(session.accessToken);
    if (!isSameUserSession(currentSession(app), session)) return;
    status.setStatusText("Профиль сохранен. Добро пожаловать в Велмо.");
    app.slice(sessionState).set({ authStep: "signed-in" });
  }

  return {
    async saveProfile({ firstName, lastName, photo }, { stayOpen = false } = {}) {
      const session = currentSession(app);
      if (!session) return false;
      const names = { firstName: firstName.trim(), lastName: lastName.trim() };
      status.setErrorText("");
      status.setStatusText("Сохраняем профиль…");
      try {
        await status.whileBusy(async () => {
          const reply = await apiUpdateOwnProfile(session.accessToken, names);
          // The typed names go in before the merge, because an empty name in the answer would
          // otherwise cover the held one.
          let saved = applyReply(session, { ...reply, user: withTypedNames(reply.user, names) });
          // Uses the token of the session just applied, since a renewal may have happened during
          // the first request. If the upload fails, the names stay saved although the save as a
          // whole counts as failed.
          if (photo) saved = applyReply(saved, await apiUploadProfilePhoto(saved.accessToken, photo));
          await finish(saved, stayOpen);
        });
        return true;
      } catch (error) {
        // Comes before `stayOpen`, so the failure of an ended login is not thrown to the page
        // either.
        if (!isSameUserSession(currentSession(app), session)) return false;
        if (stayOpen) throw error;
        status.setErrorText(describeFailure(error, "Не удалось сохранить профиль"));
        status.setStatusText("Проверьте имя, фамилию и фото, затем попробуйте снова.");
        return false;
      }
    },

    async setProfilePhotoDraft(file, choose) {
      try {
        // `choose` runs only after a successful conversion; on failure the form keeps the photo it
        // had.
        choose(await convertHeicToJpeg(file));
      } catch (error) {
        status.setErrorText(describeFailure(error, "Не удалось подготовить изображение"));
      }
    },
  };
}

/** Some servers answer a change of the name without repeating it. */
function withTypedNames(user: UserProfile, typed: { firstName: string; lastName: string }): UserProfile {
  // `||` and not `??`, so that an empty string gives way to the typed name too. The display name
  // is then rebuilt from the result.
  const first_name = user.first_name || typed.firstName;
  const last_name = user.last_name || typed.lastName;
  return {
    ...user,
    first_name,
    last_name,
    display_name: personName({ ...user, first_name, last_name }),
    profile_completed_at: user.profile_completed_at || new Date().toISOString(),
  };
}
