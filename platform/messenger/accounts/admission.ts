import { Refusal } from "../http/replies.ts";
import type { RequestBody } from "../http/requestBody.ts";
import type { Messenger } from "../messenger.ts";
import type { User } from "../organisation.ts";
import { PEOPLE, SAMPLE_INVITE, sampleId } from "../sample/facts.ts";
import { addUser } from "./users.ts";

export interface Invite {
  id: string;
  code: string;
  creatorId: string;
  usedById?: string;
}

/** A number that has yet to prove itself with a code. */
export interface Applicant {
  phone: string;
  /** The invitation that its sign-up will use up. */
  inviteCode?: string;
}

export function invitesByCode(messenger: Messenger): Map<string, Invite> {
  const sample = { id: sampleId("invite"), code: SAMPLE_INVITE, creatorId: PEOPLE.pavel.id };
  return messenger.keep("invites", () => new Map<string, Invite>([[sample.code, sample]]));
}

export function phoneOf(body: RequestBody): string {
  const phone = body.text("phone_e164");
  if (!/^\+[1-9]\d{7,14}$/.test(phone)) throw new Refusal(400, "invalid_phone", "Введите корректный номер телефона.");
  return phone;
}

export function userByPhone({ organisation }: Messenger, phone: string): User | undefined {
  return organisation.users.values().find((user) => user.phone === phone);
}

/** Refuses a new number that may not sign up. The guest of a conference needs no invitation. */
export function applicantOf(messenger: Messenger, body: RequestBody): Applicant {
  const phone = phoneOf(body);
  const inviteCode = body.text("invite_code");
  if (userByPhone(messenger, phone) || body.flag("allow_conference_signup")) return { phone };
  if (inviteCode) return { phone, inviteCode: unusedInvite(messenger, inviteCode).code };
  if (messenger.settings.inviteOnly) throw new Refusal(403, "invite_required", "Для регистрации нужно приглашение.");
  return { phone };
}

/** The user of a proven number, signed up when it is new. */
export function admit(messenger: Messenger, { phone, inviteCode }: Applicant): User {
  if (messenger.settings.ssoPolicy === "required") {
    throw new Refusal(403, "auth_method_disabled", "На этом сервере обязателен корпоративный вход.");
  }
  const known = userByPhone(messenger, phone);
  if (known) return known;
  const invite = inviteCode ? unusedInvite(messenger, inviteCode) : undefined;
  const user = addUser(messenger.organisation, { phone });
  if (invite) invite.usedById = user.id;
  return user;
}

function unusedInvite(messenger: Messenger, code: string): Invite {
  const invite = invitesByCode(messenger).get(code);
  if (!invite || invite.usedById) {
    throw new Refusal(403, "invalid_invite", "Приглашение недействительно или уже использовано.");
  }
  return invite;
}
