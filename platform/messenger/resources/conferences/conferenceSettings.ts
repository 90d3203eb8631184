import { requireRight } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { Messenger } from "../../messenger.ts";
import { passwordOf } from "./admission.ts";
import { announceConference } from "./conferenceNews.ts";
import { conferenceRecord } from "./conferenceRecord.ts";
import { canManageConference, conferenceFor } from "./conferenceRights.ts";
import type { StoredConference } from "./storedConference.ts";

/** Three ways to the same settings. Each changes only what it names. */
export function conferenceSettings(messenger: Messenger): void {
  for (const part of ["join-policy", "password", "settings"]) {
    messenger.route(`PUT /v1/conferences/:id/${part}`, (request) => {
      const conference = conferenceFor(messenger, request);
      requireRight(canManageConference(messenger, conference, request.user));
      applySettings(conference, request.body);
      announceConference(messenger, conference);
      return { conference: conferenceRecord(messenger, conference, request) };
    });
  }
}

export function applySettings(conference: StoredConference, body: RequestBody): void {
  const policy = body.text("join_policy");
  if (policy === "approval_required" || policy === "open_to_everyone") conference.joinPolicy = policy;
  else if (policy) throw new Refusal(400, "invalid_join_policy", "Такого порядка входа нет.");
  const password = body.text("password").trim();
  if (body.has("password_required") && !body.flag("password_required")) conference.password = undefined;
  else if (password) conference.password = passwordOf(password);
  else if (body.flag("password_required") && !conference.password) {
    throw new Refusal(400, "password_required", "Введите пароль для конференции.");
  }
  if (body.has("auto_start_recording")) conference.autoStartRecording = body.flag("auto_start_recording");
}
