import { announce } from "../../runtime/announce.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";

declare module "../../runtime/runtime.ts" {
  interface Announcements {
    /** The user has pressed their own name. */
    ownProfileWanted: null;
  }
}

/** Leaves the recap for the page of somebody who took part. */
export function openRecapProfile(app: AppRuntime, userId: string): void {
  app.do.viewer.closeViewer();
  if (userId === app.account?.userId) announce(app, "ownProfileWanted", null);
  else app.do.contactPage.openMessageSenderContact(userId);
}
