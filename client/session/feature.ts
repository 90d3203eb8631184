import { later } from "../runtime/later.ts";
import type { Feature } from "../runtime/runtime.ts";
import { createContactHandlers } from "./contacts/contactHandlers.ts";
import { conferenceLinkAddress } from "./guestConference/feature.ts";
import { createLeavingHandlers } from "./lifecycle/leaving.ts";
import {
  authRuntimeEffect,
  hostTokenEffect,
  recoveredUserEffect,
  restoreEffect,
  tokenRefreshEffect,
} from "./lifecycle/sessionEffects.ts";
import { refreshOwnProfile } from "./lifecycle/sessionSettings.ts";
import { missedStartEffect } from "./lifecycle/sessionStart.ts";
import { createSessionHandlers } from "./sessionHandlers.ts";
import { createTermsHandlers, termsEffects } from "./terms/termsHandlers.ts";
import { themeEffect } from "./theme/themeEffect.ts";

export const sessionFeature: Feature = {
  handlers: {
    session: createSessionHandlers,
    terms: createTermsHandlers,
    contacts: createContactHandlers,
    leaving: createLeavingHandlers,
    profileForm: later(async () => (await import("./profileForm/profileFormHandlers.ts")).createProfileFormHandlers),
  },
  catchUp: async (app, keys) => keys.has("all") && refreshOwnProfile(app),
  // The request core needs its hooks before the restore sends anything.
  effects: [
    authRuntimeEffect,
    hostTokenEffect,
    restoreEffect,
    recoveredUserEffect,
    tokenRefreshEffect,
    themeEffect,
    ...termsEffects,
    missedStartEffect,
    conferenceLinkAddress,
  ],
};
