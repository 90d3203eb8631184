import { conversationTitle } from "../../conversations/display/conversationTexts.ts";
import { userFactsOf } from "../../conversations/display/userFacts.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import { apiListSpaceMembers } from "../../core/endpoints/spaces.ts";
import { apiGetGroup } from "../../core/endpoints/groups.ts";
import { personName } from "../../records/user.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentSession } from "../../session/sessionState.ts";
import { byLabel } from "./importRules.ts";
import type { Candidate, ImportTarget } from "./importState.ts";

interface Person {
  display_name?: string;
  first_name?: string;
  last_name?: string;
  phone_hint?: string;
  phone_last4?: string;
}

/** Whom the authors of an archive can be. Where that cannot be read, there are fewer to choose from. */
export async function loadImportPeople(app: AppRuntime, token: string, target: ImportTarget): Promise<Candidate[]> {
  const people = await readPeople(app, token, target).catch((error: unknown) => {
    console.warn("[imports] the members were not read", error);
    return [];
  });
  return people.length > 0 ? byLabel(people) : ownself(app);
}

async function readPeople(app: AppRuntime, token: string, target: ImportTarget): Promise<Candidate[]> {
  if (target.kind === "forum") {
    const { members = [] } = await apiListSpaceMembers(token, target.spaceId);
    return members.map(({ user_id: id, user }) => candidate(id, user));
  }
  const chat = findConversation(app, target.conversationId);
  if (chat?.type !== "dm") {
    const { members = [] } = await apiGetGroup(token, target.conversationId);
    return members.map((member) => candidate(member.user_id, member));
  }
  const peer = chat.peer_user_id && { id: chat.peer_user_id, label: conversationTitle(chat, userFactsOf(app)) };
  return peer ? [...ownself(app), peer] : [];
}

function ownself(app: AppRuntime): Candidate[] {
  const user = currentSession(app)?.user;
  return user ? [candidate(user.id, user)] : [];
}

function candidate(id: string, person: Person = {}): Candidate {
  return { id, label: personName(person) || person.phone_hint || person.phone_last4 || id };
}
