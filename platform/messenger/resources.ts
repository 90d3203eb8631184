import type { Messenger } from "./messenger.ts";
import { authenticator } from "./resources/signIn/authenticator.ts";
import { blocks } from "./resources/people/blocks.ts";
import { conferenceLinks } from "./resources/signIn/conferenceLinks.ts";
import { contacts } from "./resources/people/contacts.ts";
import { conversations } from "./resources/chatList/conversations.ts";
import { corporateSignOn } from "./resources/signIn/corporateSignOn.ts";
import { devices } from "./resources/account/devices.ts";
import { discovery } from "./resources/signIn/discovery.ts";
import { emptyLists } from "./resources/emptyLists.ts";
import { folders } from "./resources/chatList/folders.ts";
import { groups } from "./resources/groups/groups.ts";
import { identities } from "./resources/account/identities.ts";
import { identityProvider } from "./resources/signIn/identityProvider.ts";
import { invites } from "./resources/signIn/invites.ts";
import { messages } from "./resources/messages/messages.ts";
import { oauthConnections } from "./resources/account/oauthConnections.ts";
import { personalMedia } from "./resources/account/personalMedia.ts";
import { moderation } from "./resources/people/moderation.ts";
import { pairing } from "./resources/signIn/pairing.ts";
import { phoneSignIn } from "./resources/signIn/phoneSignIn.ts";
import { photos } from "./resources/account/photos.ts";
import { pins } from "./resources/chatList/pins.ts";
import { policies } from "./resources/signIn/policies.ts";
import { profile } from "./resources/account/profile.ts";
import { reactions } from "./resources/messages/reactions.ts";
import { readPositions } from "./resources/messages/readPositions.ts";
import { search } from "./resources/chatList/search.ts";
import { sessionTokens } from "./resources/signIn/sessionTokens.ts";
import { spaces } from "./resources/spaces/spaces.ts";
import { statuses } from "./resources/people/statuses.ts";
import { answers } from "./sample/answers.ts";

/** Each registers its routes and listeners. A new subject is a folder in `resources/` and a line here. */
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
