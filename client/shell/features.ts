import type { Feature } from "../runtime/runtime.ts";
import { sessionFeature } from "../session/feature.ts";
import { settingsFeature } from "../settings/feature.ts";
import { personalMediaFeature } from "../calls/engine/personalMedia/feature.ts";
import { contactPageFeature } from "../chats/contact/feature.ts";
import { availabilityFeature } from "../session/availability/feature.ts";
import { invitesFeature } from "../session/invites/feature.ts";
import { safetyFeature } from "../session/safety/feature.ts";
import { desktopFeature } from "./desktop/feature.ts";
import { shellFeature } from "./feature.ts";
import { notificationsFeature } from "./notifications/feature.ts";
import { conversationsFeature } from "../conversations/feature.ts";
import { composerFeature } from "../composer/feature.ts";
import { draftsFeature } from "../conversations/drafts/feature.ts";
import { sendingFeature } from "../conversations/sending/feature.ts";
import { threadFeature } from "../thread/feature.ts";
import { performanceFeature } from "./performance/feature.ts";
import { realtimeFeature } from "./realtime/feature.ts";
import { searchFeature } from "./search/feature.ts";

/**
 * The one place that knows every feature. Effects run in this order: the session comes before everything that needs
 * it, and the realtime link opens last, when the stores that its events change are bound to the account.
 */
export const features: readonly Feature[] = [
  sessionFeature,
  shellFeature,
  conversationsFeature,
  draftsFeature,
  sendingFeature,
  composerFeature,
  threadFeature,
  availabilityFeature,
  safetyFeature,
  invitesFeature,
  contactPageFeature,
  searchFeature,
  personalMediaFeature,
  settingsFeature,
  notificationsFeature,
  desktopFeature,
  performanceFeature,
  realtimeFeature,
];
