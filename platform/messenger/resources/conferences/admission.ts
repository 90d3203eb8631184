import { hash, randomBytes, timingSafeEqual } from "node:crypto";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { addToChat, personIn } from "./conferenceCourse.ts";
import { announceConference } from "./conferenceNews.ts";
import { canManageConference } from "./conferenceRights.ts";
import {
  belongsTo,
  type ConferenceSession,
  runningSession,
  type SessionPerson,
  type StoredConference,
  type StoredPassword,
} from "./storedConference.ts";

/** Refuses who may not come in, and lets a stranger wait at the door. */
export function requireEntry(
  messenger: Messenger,
  conference: StoredConference,
  session: ConferenceSession,
  { user, body }: SignedRequest,
): void {
  const known = session.people.get(user.id);
  const belongs = belongsTo(messenger, conference, user);
  if (!belongs && known?.admission === "rejected") {
    throw new Refusal(403, "conference_join_rejected", "Участник конференции не подтвердил ваш вход.");
  }
  // Nobody is asked twice in one meeting.
  const hasShownPassword = known?.admission !== undefined || (belongs && known?.firstJoinedAt !== undefined);
  const { password } = conference;
  const isManager = canManageConference(messenger, conference, user);
  const isAsked = password && !hasShownPassword && !isManager;
  if (isAsked && !matchesPassword(password, body.text("password"))) {
    throw new Refusal(403, "conference_password_invalid", "Неверный пароль конференции.");
  }
  if (belongs) return;
  const person = personIn(session, user);
  if (conference.joinPolicy === "approval_required" && !isManager) person.admission = "pending_approval";
  else welcome(messenger, conference, person);
}

export function admit(messenger: Messenger, conference: StoredConference, userId: string, approve: boolean): void {
  const session = runningSession(conference);
  const person = session?.people.get(userId);
  if (!session || person?.admission !== "pending_approval") {
    throw new Refusal(409, "join_request_settled", "Этот запрос уже обработан.");
  }
  if (approve) welcome(messenger, conference, person);
  else person.admission = "rejected";
  announceConference(messenger, conference);
}

export function passwordOf(text: string): StoredPassword {
  const salt = randomBytes(16).toString("base64url");
  return { salt, hash: hash("sha256", salt + text) };
}

function matchesPassword(password: StoredPassword, text: string): boolean {
  return timingSafeEqual(Buffer.from(hash("sha256", password.salt + text)), Buffer.from(password.hash));
}

function welcome(messenger: Messenger, conference: StoredConference, person: SessionPerson): void {
  person.admission = "approved";
  addToChat(messenger, conference, person.user);
  messenger.happenings.emit("guestAdmitted", conference, person.user);
}
