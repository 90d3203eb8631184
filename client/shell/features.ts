import type { Feature } from "../runtime/runtime.ts";
import { sessionFeature } from "../session/feature.ts";
import { conferenceLinkFeature } from "../session/guestConference/feature.ts";
import { settingsFeature } from "../settings/feature.ts";
import { callDiagnosticsFeature } from "../calls/engine/diagnostics/feature.ts";
import { personalMediaFeature, personalMediaStores } from "../session/personalMedia/feature.ts";
import { drawingFeature } from "../calls/drawing/feature.ts";
import { callsFeature, liveCallsFeature } from "../calls/state/feature.ts";
import { organiserFeature } from "../chats/organiser/feature.ts";
import { memoFeature } from "../chats/memo/feature.ts";
import { contactPageFeature } from "../chats/contact/feature.ts";
import { groupsFeature } from "../chats/group/feature.ts";
import { newChatFeature } from "../chats/newChat/feature.ts";
import { availabilityFeature } from "../session/availability/feature.ts";
import { invitesFeature } from "../session/invites/feature.ts";
import { safetyFeature } from "../session/safety/feature.ts";
import { foldersFeature } from "../conversations/folders/feature.ts";
import { spaceFoldersFeature } from "../conversations/spaceFolders/feature.ts";
import { spaceFolderScreensFeature } from "../spaces/folders/feature.ts";
import { chatMenuFeature } from "../chats/menu/feature.ts";
import { discussionsFeature } from "../conversations/discussions/feature.ts";
import { commentsFeature } from "../chats/comments/feature.ts";
import { desktopFeature } from "./desktop/feature.ts";
import { shellFeature } from "./feature.ts";
import { callAlertsFeature, notificationsFeature } from "./notifications/feature.ts";
import { conversationsFeature } from "../conversations/feature.ts";
import { composerFeature } from "../composer/feature.ts";
import { draftsFeature } from "../conversations/drafts/feature.ts";
import { sendingFeature } from "../conversations/sending/feature.ts";
import { viewerFeature } from "../content/viewer/feature.ts";
import { forwardPickerFeature } from "../thread/forwarding/feature.ts";
import { scheduledFeature } from "../thread/scheduled/feature.ts";
import { conferencePagesFeature } from "../conferences/entry/feature.ts";
import { callsListFeature } from "../conferences/list/feature.ts";
import { recapFeature } from "../conferences/recap/feature.ts";
import { conferenceSideFeature } from "../conferences/sidePanel/feature.ts";
import { billingFeature } from "../business/billing/feature.ts";
import { importsFeature } from "../business/imports/feature.ts";
import { contactCentreFeature } from "../business/contactCentre/feature.ts";
import { dashboardFeature } from "../business/dashboard/feature.ts";
import { agentsFeature } from "../spaces/agents/feature.ts";
import { spacesFeature } from "../spaces/feature.ts";
import { publicServiceFeature } from "../business/publicService/feature.ts";
import { telephonyFeature } from "../business/telephony/feature.ts";
import { serviceChatsFeature, serviceFollowing } from "../business/serviceChats/feature.ts";
import { threadFeature } from "../thread/feature.ts";
import { meetingRoomsFeature } from "../rooms/admin/feature.ts";
import { performanceFeature } from "./performance/feature.ts";
import { realtimeFeature } from "./realtime/feature.ts";

/**
 * The one place that knows every feature. Effects run in this order: the session comes before everything that needs
 * it, and the realtime link opens last, when the stores that its events change are bound to the account.
 */
export const features: readonly Feature[] = [
  sessionFeature,
  conferenceLinkFeature,
  shellFeature,
  conversationsFeature,
  foldersFeature,
  spaceFoldersFeature,
  chatMenuFeature,
  discussionsFeature,
  commentsFeature,
  draftsFeature,
  sendingFeature,
  composerFeature,
  threadFeature,
  forwardPickerFeature,
  scheduledFeature,
  viewerFeature,
  conferencePagesFeature,
  conferenceSideFeature,
  recapFeature,
  callsListFeature,
  availabilityFeature,
  safetyFeature,
  invitesFeature,
  contactPageFeature,
  groupsFeature,
  newChatFeature,
  memoFeature,
  organiserFeature,
  spaceFolderScreensFeature,
  spacesFeature,
  agentsFeature,
  serviceChatsFeature,
  serviceFollowing,
  publicServiceFeature,
  billingFeature,
  importsFeature,
  contactCentreFeature,
  dashboardFeature,
  telephonyFeature,
  meetingRoomsFeature,
  personalMediaFeature,
  personalMediaStores,
  callsFeature,
  liveCallsFeature,
  drawingFeature,
  callDiagnosticsFeature,
  settingsFeature,
  notificationsFeature,
  callAlertsFeature,
  desktopFeature,
  performanceFeature,
  realtimeFeature,
];
