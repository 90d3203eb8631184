import type { Messenger } from "./messenger.ts";
import { authenticator } from "./resources/authenticator.ts";
import { blocks } from "./resources/blocks.ts";
import { conferenceLinks } from "./resources/conferenceLinks.ts";
import { contacts } from "./resources/contacts.ts";
import { conversations } from "./resources/conversations.ts";
import { corporateSignOn } from "./resources/corporateSignOn.ts";
import { devices } from "./resources/devices.ts";
import { discovery } from "./resources/discovery.ts";
import { emptyLists } from "./resources/emptyLists.ts";
import { folders } from "./resources/folders.ts";
import { groups } from "./resources/groups.ts";
import { identities } from "./resources/identities.ts";
import { identityProvider } from "./resources/identityProvider.ts";
import { invites } from "./resources/invites.ts";
import { messages } from "./resources/messages.ts";
import { oauthConnections } from "./resources/oauthConnections.ts";
import { personalMedia } from "./resources/personalMedia.ts";
import { moderation } from "./resources/moderation.ts";
import { pairing } from "./resources/pairing.ts";
import { phoneSignIn } from "./resources/phoneSignIn.ts";
import { photos } from "./resources/photos.ts";
import { pins } from "./resources/pins.ts";
import { policies } from "./resources/policies.ts";
import { profile } from "./resources/profile.ts";
import { reactions } from "./resources/reactions.ts";
import { readPositions } from "./resources/readPositions.ts";
import { search } from "./resources/search.ts";
import { sessionTokens } from "./resources/sessionTokens.ts";
import { spaces } from "./resources/spaces.ts";
import { statuses } from "./resources/statuses.ts";
import { answers } from "./sample/answers.ts";

/** Each registers its routes and listeners. A new capability is a file and a line here. */
export const RESOURCES: ((messenger: Messenger) => void)[] = [
  discovery,
  phoneSignIn,
  authenticator,
  corporateSignOn,
  identityProvider,
  identities,
  pairing,
  invites,
  conferenceLinks,
  sessionTokens,
  devices,
  policies,
  profile,
  photos,
  personalMedia,
  oauthConnections,
  contacts,
  statuses,
  blocks,
  moderation,
  conversations,
  groups,
  pins,
  messages,
  reactions,
  readPositions,
  search,
  spaces,
  folders,
  emptyLists,
  answers,
];
