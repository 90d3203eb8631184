import { announce } from "../../runtime/announce.ts";
import type { FoundUser } from "../../records/search.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";

declare module "../../runtime/runtime.ts" {
  interface Announcements {
    /** The user has pressed their own name. */
    ownProfileWanted: null;
  }
}

/** Leaves the recap for the page of somebody who took part. */
export function openRecapProfile(app: AppRuntime, person: FoundUser): void {
  app.do.viewer.closeViewer();
  if (person.user_id === app.account?.userId) announce(app, "ownProfileWanted", null);
  else app.do.contactPage.openUserProfile(person);
}
