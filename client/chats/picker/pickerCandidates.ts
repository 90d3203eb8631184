import { conversationAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { contactDisplayName, conversationTitle } from "../../conversations/display/conversationTexts.ts";
import { queryMatcher } from "../../conversations/display/layoutTolerantQuery.ts";
import type { UserFacts } from "../../conversations/display/userFacts.ts";
import { personPhotoSrc } from "../../core/media/personPhoto.ts";
import { contactListName } from "../../core/userSearch/userLists.ts";
import type { VirtualUser } from "../../records/agent.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { FoundUser } from "../../records/search.ts";
import type { SpaceMember } from "../../records/space.ts";
import type { PickedMember } from "./memberSelection.ts";

export type CandidateSource = "non-space" | "space-member" | "space-agent";

export interface MemberCandidate extends PickedMember {
  readonly subtitle: string;
  readonly source: CandidateSource;
}

export interface CandidateSources {
  readonly roster: readonly SpaceMember[];
  readonly chats: readonly ConversationSummary[];
  /** By phone number or by the user search. */
  readonly found: readonly FoundUser[];
  readonly agents: readonly VirtualUser[];
}

export const SOME_CONTACT = "Контакт из Велмо";
export const INVITE_FIRST = "Кого ещё нет в Велмо, сначала пригласите.";
export const NOBODY_FOUND = `По имени находятся не все: попробуйте полный номер телефона. ${INVITE_FIRST}`;
const SPACE_AGENT = "AI Agent пространства";
const WEAKEST_FIRST: readonly CandidateSource[] = ["non-space", "space-member", "space-agent"];
const collator = new Intl.Collator("ru");

/** Everybody the user may know of, each once, by name. The first source that has a name or a picture gives it. */
export function memberPickerCandidates(sources: CandidateSources, me: UserFacts): MemberCandidate[] {
  const byId = new Map<string, MemberCandidate>();
  for (const next of candidatesOf(sources, me)) {
    const held = byId.get(next.id) ?? next;
    const isStronger = WEAKEST_FIRST.indexOf(next.source) > WEAKEST_FIRST.indexOf(held.source);
    byId.set(next.id, {
      ...held,
      avatarSrc: held.avatarSrc || next.avatarSrc,
      source: (isStronger ? next : held).source,
    });
  }
  byId.delete(me.userId);
  return [...byId.values()].sort((a, b) => collator.compare(a.label, b.label));
}

/** A whole phone number also finds the masked one that it ends with. */
export function matchesPickerQuery(query: string): (candidate: MemberCandidate) => boolean {
  const wanted = query.trim().toLowerCase();
  const matches = queryMatcher(query);
  const digits = wanted.replace(/\D/g, "");
  return ({ id, label, subtitle }) => {
    if (matches(label) || id.toLowerCase().includes(wanted)) return true;
    if (!digits) return false;
    const numbers = `${subtitle} ${id}`;
    if (numbers.replace(/\D/g, "").includes(digits)) return true;
    return numbers.match(/\d{4,}/g)?.some((run) => digits.endsWith(run)) ?? false;
  };
}

/** For a search that has found only these members, who can't be added again. */
export function whyNobodyIsLeft(members: readonly MemberCandidate[]): { title: string; text: string } {
  if (members.length === 0) return { title: "Никого не найдено", text: NOBODY_FOUND };
  return { title: "Уже среди участников", text: members.map(({ label }) => label).join(", ") };
}

function* candidatesOf({ roster, chats, found, agents }: CandidateSources, me: UserFacts): Generator<MemberCandidate> {
  for (const { user_id: id, user } of roster) {
    const phoneHint = user?.phone_last4 && `***${user.phone_last4}`;
    yield {
      id,
      label: contactDisplayName(me, id, contactListName({ ...user, user_id: id, phone_hint: phoneHint })),
      subtitle: user?.is_virtual ? SPACE_AGENT : phoneHint || "Участник пространства",
      avatarSrc: user && personPhotoSrc(user, me.accessToken),
      source: user?.is_virtual ? "space-agent" : "space-member",
    };
  }
  for (const chat of chats) {
    if (chat.type !== "dm" || !chat.peer_user_id) continue;
    yield {
      id: chat.peer_user_id,
      label: conversationTitle(chat, me),
      subtitle: chat.peer_phone_hint || "Контакт из диалогов",
      avatarSrc: conversationAvatarSrc(chat, me),
      source: "non-space",
    };
  }
  for (const [id, contact] of Object.entries(me.contacts)) {
    yield { id, label: contactListName({ ...contact, user_id: id }), subtitle: SOME_CONTACT, source: "non-space" };
  }
  for (const user of found) {
    yield {
      id: user.user_id,
      label: contactDisplayName(me, user.user_id, contactListName(user)),
      subtitle: user.phone_hint || SOME_CONTACT,
      avatarSrc: personPhotoSrc(user, me.accessToken),
      source: "non-space",
    };
  }
  for (const { virtual_user: agent } of agents) {
    yield {
      id: agent.user_id,
      label: contactListName({ ...agent.user, user_id: agent.user_id }),
      subtitle: SPACE_AGENT,
      avatarSrc: agent.user && personPhotoSrc(agent.user, me.accessToken),
      source: "space-agent",
    };
  }
}
