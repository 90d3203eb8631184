import type { ComponentType } from "react";

declare module "../../runtime/runtime.ts" {
  interface Feature {
    /** Stands beside the stage of a conference while `conferenceSidePanel` names a tab. Usually a `lazyView`. */
    readonly conferenceSide?: ComponentType<{ conferenceId: string }>;
  }
}
