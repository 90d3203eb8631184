/*
 * Reads and changes the caller's own profile: names, switches, video effect and photo. Each route
 * answers with the full own profile, so a client can replace its copy whole. A change of name or
 * photo is also told to the people in the user's direct chats, while preferences stay with the
 * user.
 */
import { ownProfileRecord, preferencesOf } from "../../accounts/ownProfile.ts";
import { setPhoto, uploadedPhoto } from "../../accounts/photos.ts";
import { audience, tellConversation } from "../../chats/announcements.ts";
import { listedSeats } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";

const SWITCHES = ["mute_new_public_space_groups", "hide_threads_from_chat_lists"] as const;
const MAX_NAME_LENGTH = 80;

export function profile(messenger: Messenger): void {
  messenger.routeBeforeTerms("GET /v1/profile/me", (request) => ownProfileRecord(messenger, request));

  messenger.route("PUT /v1/profile/me", (request) => {
    const { user, body } = request;
    // The name goes first because it can be refused, and then neither the preferences nor the
    // peers have been touched.
    if (body.has("first_name") || body.has("last_name")) {
      rename(user, body);
      announceToPeers(messenger, user);
    }
    const own = preferencesOf(messenger, user);
    for (const name of SWITCHES) if (body.has(name)) own[name] = body.flag(name);
    // Merges field by field: sending only selected_background_id leaves the other fields of the
    // effect as they are.
    own.video_effect = { ...own.video_effect, ...body.record("video_effect").fields };
    return ownProfileRecord(messenger, request);
  });

  messenger.route("PUT /v1/profile/me/photo", (request) => {
    setPhoto(request.user, uploadedPhoto(messenger.files, request.body));
    announceToPeers(messenger, request.user);
    return ownProfileRecord(messenger, request);
  });

  messenger.route("DELETE /v1/profile/me/photo", (request) => {
    setPhoto(request.user, undefined);
    announceToPeers(messenger, request.user);
    return ownProfileRecord(messenger, request);
  });
}

/** A direct chat bears the other side's name and photo. */
function announceToPeers(messenger: Messenger, user: User): void {
  // Goes from the user's listed direct chats to the seats that hear of them, and drops the user's
  // own seats, since the news is for the other side.
  listedSeats(messenger.organisation, user, user.directChatIds.values())
    .flatMap(({ conversation }) => audience(messenger, conversation))
    .filter(({ member }) => member.user !== user)
    .forEach((seat) => tellConversation(messenger, seat));
}

function rename(user: User, body: RequestBody): void {
  // A name left out keeps its held value, but both are checked. Someone with no last name who
  // sends only a first name is therefore refused.
  const firstName = body.has("first_name") ? body.text("first_name").trim() : user.firstName;
  const lastName = body.has("last_name") ? body.text("last_name").trim() : user.lastName;
  if ([firstName, lastName].some((name) => !name || name.length > MAX_NAME_LENGTH)) {
    throw new Refusal(400, "invalid_profile_name", "Введите имя и фамилию.");
  }
  Object.assign(user, { firstName, lastName });
  // Set once; later renames keep the first time.
  user.profileCompletedAt ??= Date.now();
}
