import { lazyPage } from "../../frame/layout/lazyPage.tsx";
import type { Feature } from "../../runtime/runtime.ts";
import { createContactPageHandlers } from "./contactPageHandlers.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    contact: { readonly userId: string };
  }
}

const Page = lazyPage(async () => (await import("./ContactDetailsPage.tsx")).ContactDetailsPage);

export const contactPageFeature: Feature = {
  handlers: { contactPage: createContactPageHandlers },
  detailsPages: { contact: { Page } },
};
