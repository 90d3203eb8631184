import { isNetworkErrorMessage } from "../core/requests/networkErrors.ts";
import type { Feature } from "../runtime/runtime.ts";
import { layoutEffects } from "./layout/layoutEffects.ts";
import { openConversationLink } from "./navigation/deepLinks.ts";
import { deleteTypedCopies } from "../frame/forms/useTyped.ts";
import { windowEffects } from "../frame/layout/windowEffects.ts";
import { createNavigationHandlers } from "../frame/navigation/navigationHandlers.ts";
import { missingCodeEffect } from "../frame/status/missingCodeEffect.ts";
import { createStatusHandlers } from "../frame/status/statusHandlers.ts";
import { statusLine } from "../frame/status/statusLine.ts";

export const shellFeature: Feature = {
  handlers: { status: createStatusHandlers, navigation: createNavigationHandlers },
  effects: [
    ...windowEffects,
    ...layoutEffects,
    missingCodeEffect,
    { id: "openPageAddress", inputs: () => [], run: (app) => openConversationLink(app, location.href) },
    {
      id: "refreshAfterNetworkError",
      inputs: (app) => [app.slice(statusLine).get().errorText],
      run(app) {
        if (isNetworkErrorMessage(app.slice(statusLine).get().errorText)) app.do.realtime.scheduleRefresh("list");
      },
    },
  ],
  forgetUser: deleteTypedCopies,
};
