/*
 * Serves the caller's own profile: name, photo and preferences. The routes that change something
 * answer with the same full record as the reading one, so a client can replace its copy. Names and
 * photos belong to the user, while preferences are kept apart in a map by user id and fall back to
 * defaults until first saved.
 */
import { availabilityRecord } from "../accounts/availability.ts";
import { setPhoto, uploadedPhoto } from "../accounts/photos.ts";
import { deviceRecord, ownUserRecord } from "../accounts/users.ts";
import { Refusal } from "../http/replies.ts";
import type { RequestBody } from "../http/requestBody.ts";
import type { Caller } from "../http/router.ts";
import type { Messenger } from "../messenger.ts";
import type { User } from "../organisation.ts";
import { timeText } from "../timeText.ts";

/**
 * These names serve as both request fields and preference keys, so a new switch also needs its
 * default in initialPreferences.
 */
const SWITCHES = ["mute_new_public_space_groups", "hide_threads_from_chat_lists"] as const;
const MAX_NAME_LENGTH = 80;

/**
 * A function, because the update changes the object in place: one shared constant would carry a
 * member's settings over to everybody without saved ones.
 */
const initialPreferences = () => ({
  mute_new_public_space_groups: false,
  hide_threads_from_chat_lists: false,
  video_effect: { mode: "none", blur_radius: 10, selected_background_id: "black" },
});

export function profile(messenger: Messenger): void {
  const preferences = messenger.keep("preferences", () => new Map<string, ReturnType<typeof initialPreferences>>());
  const preferencesOf = (user: User) => preferences.get(user.id) ?? initialPreferences();

  const profileRecord = ({ user, deviceId }: Caller) => ({
    user: ownUserRecord(user),
    current_device: deviceRecord(user, deviceId),
    ...preferencesOf(user),
    video_backgrounds: [],
    workspace_background: { revision: 0, image: null },
    call_ringtone: { revision: 0, audio: null },
    status: availabilityRecord(user),
    server_time: timeText(Date.now()),
  });

  messenger.routeBeforeTerms("GET /v1/profile/me", profileRecord);

  messenger.route("PUT /v1/profile/me", (request) => {
    const { user, body } = request;
    // Goes first, since it throws on a bad name, and then no preference has been touched yet.
    if (body.has("first_name") || body.has("last_name")) rename(user, body);
    const own = preferencesOf(user);
    for (const name of SWITCHES) if (body.has(name)) own[name] = body.flag(name);
    // Merged over the present values: sending only a blur_radius of 20 keeps the mode and the
    // background.
    own.video_effect = { ...own.video_effect, ...body.record("video_effect").fields };
    preferences.set(user.id, own);
    return profileRecord(request);
  });

  messenger.route("PUT /v1/profile/me/photo", (request) => {
    setPhoto(request.user, uploadedPhoto(request.body));
    return profileRecord(request);
  });

  messenger.route("DELETE /v1/profile/me/photo", (request) => {
    setPhoto(request.user, undefined);
    return profileRecord(request);
  });
}

function rename(user: User, body: RequestBody): void {
  // A name that was not sent keeps its present value, while one sent blank becomes "" and is
  // refused below. Both are checked before either is written, so a refusal changes nothing.
  const firstName = body.has("first_name") ? body.text("first_name").trim() : user.firstName;
  const lastName = body.has("last_name") ? body.text("last_name").trim() : user.lastName;
  if ([firstName, lastName].some((name) => !name || name.length > MAX_NAME_LENGTH)) {
    throw new Refusal(400, "invalid_profile_name", "Введите имя и фамилию.");
  }
  Object.assign(user, { firstName, lastName });
  // Set by the first successful rename; later ones keep that time.
  user.profileCompletedAt ??= Date.now();
}
