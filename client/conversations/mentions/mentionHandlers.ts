import { apiListConversationMembers } from "../../core/endpoints/conversations.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { GroupMember } from "../../records/conversation.ts";
import { personName } from "../../records/user.ts";
import { type AppRuntime, defineResource, type Effect } from "../../runtime/runtime.ts";
import { isAdmitted } from "../../session/terms/termsState.ts";
import { createAccountTimer } from "../../runtime/accountTimer.ts";
import { askInBothLayouts, queryMatcher } from "../display/layoutTolerantQuery.ts";
import { isExternalServiceChat } from "../display/serviceChats.ts";
import { userFactsOf } from "../display/userFacts.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";
import { currentLogin } from "../../session/login.ts";
import { openGroupChanges } from "../events/conversationActivity.ts";
import { mentionState, recentMembers } from "./mentionState.ts";

export interface MentionHandlers {
  /** Null when the list of candidates closes. */
  searchMentionCandidates(query: string | null): void;
  loadMoreMentionCandidates(): void;
  retryMentionCandidates(): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    mentions: MentionHandlers;
  }
}

interface Candidates {
  mentionCandidates: readonly GroupMember[];
  mentionCandidatesCursor: string;
}

const MEMBER_PAGE_SIZE = 50;
const TYPING_PAUSE_MS = 200;
const RECENT_MS = 60_000;
const AT_REST = { mentionCandidatesLoading: false, mentionCandidatesLoadingMore: false, mentionCandidatesError: "" };

const mentionSearch = defineResource("mentionSearch", "account", (app) => ({
  groupId: "",
  /** The state of the group that the candidates were asked for in. */
  stamp: "",
  query: "",
  /** Grows with every new query and group; an answer to an earlier one is dropped. */
  generation: 0,
  byQuery: new Map<string, Candidates>(),
  timer: createAccountTimer(app),
}));

export const mentionCandidatesEffect: Effect = {
  id: "conversations.mentionCandidates",
  inputs: (app) => [openGroupId(app)],
  run(app) {
    const search = app.resource(mentionSearch);
    search.groupId = openGroupId(app);
    search.stamp = membersStamp(app);
    if (!search.groupId) return;
    void loadMentionCandidatePage(app, false);
    return () => {
      search.timer.cancel();
      search.byQuery.clear();
      Object.assign(search, { groupId: "", query: "", generation: search.generation + 1 });
      app.slice(mentionState).set(mentionState.initial());
    };
  },
};

/** Somebody has joined or left. The list on screen stays until the new one, for the same query, is there. */
export const memberChangesEffect: Effect = {
  id: "conversations.memberChanges",
  inputs: (app) => [membersStamp(app)],
  run(app) {
    const search = app.resource(mentionSearch);
    if (!search.groupId || search.stamp === membersStamp(app)) return;
    search.stamp = membersStamp(app);
    search.byQuery.clear();
    search.timer.cancel();
    void loadMentionCandidatePage(app, false);
  },
};

export function createMentionHandlers(app: AppRuntime): MentionHandlers {
  const mentions = app.slice(mentionState);
  const load = (append: boolean) => void loadMentionCandidatePage(app, append);
  return {
    searchMentionCandidates(typed) {
      const search = app.resource(mentionSearch);
      const query = typed?.trim() ?? "";
      if (!search.groupId || query === search.query) return;
      search.query = query;
      // In a group that has just been opened, the first members are still to come. The search goes on from them.
      if (search.byQuery.has("") || !mentions.get().mentionCandidatesLoading) findCandidates(app);
    },
    loadMoreMentionCandidates() {
      if (mentions.get().mentionCandidatesCursor) load(true);
    },
    retryMentionCandidates: () => load(mentions.get().mentionCandidatesCursor !== ""),
  };
}

function findCandidates(app: AppRuntime): void {
  const mentions = app.slice(mentionState);
  const search = app.resource(mentionSearch);
  const { query } = search;
  search.timer.cancel();
  search.generation++;
  const known = search.byQuery.get(query);
  if (known) return mentions.set({ ...AT_REST, ...known });
  // Whoever presses Enter before the server has answered would send half of a name.
  const matches = queryMatcher(query);
  const members = search.byQuery.get("")?.mentionCandidates ?? [];
  const mentionCandidates = members.filter((member) => matches(personName(member)));
  mentions.set({ ...AT_REST, mentionCandidates, mentionCandidatesCursor: "", mentionCandidatesLoading: true });
  search.timer.start(query ? TYPING_PAUSE_MS : 0, () => void loadMentionCandidatePage(app, false));
}

async function loadMentionCandidatePage(app: AppRuntime, append: boolean) {
  const mentions = app.slice(mentionState);
  const search = app.resource(mentionSearch);
  const login = currentLogin(app);
  const held = mentions.get();
  if (!login || !search.groupId || (append && held.mentionCandidatesLoadingMore)) return;
  const { groupId, query } = search;
  const generation = ++search.generation;
  const isCurrent = () => search.generation === generation && login.isCurrent();
  mentions.set({ ...AT_REST, mentionCandidatesLoading: !append, mentionCandidatesLoadingMore: append });
  try {
    const cursor = append ? held.mentionCandidatesCursor : undefined;
    const recent = query || append ? undefined : membersReadLately(app, groupId);
    const ask = (text: string) =>
      apiListConversationMembers(login.accessToken, groupId, { limit: MEMBER_PAGE_SIZE, query: text, cursor });
    const page = recent ?? (await askInBothLayouts(query, ask, ({ members }) => members?.length));
    if (!isCurrent()) return;
    if (!query && !append && !recent) app.resource(recentMembers).set(groupId, { ...page, readAt: Date.now() });
    const members = page.members ?? [];
    const found: Candidates = {
      mentionCandidates: [...byUserId(append ? held.mentionCandidates : [], members).values()],
      mentionCandidatesCursor: page.next_cursor ?? "",
    };
    search.byQuery.set(query, found);
    mentions.set({
      ...AT_REST,
      ...found,
      mentionMemberCount: query ? held.mentionMemberCount : (page.member_count ?? 0),
      knownMembers: byUserId(held.knownMembers.values(), members),
    });
  } catch (error) {
    if (!isCurrent()) return;
    mentions.set({ ...AT_REST, mentionCandidatesError: describeFailure(error, "Не удалось загрузить участников") });
  }
  if (search.query !== query) findCandidates(app);
}

function membersReadLately(app: AppRuntime, groupId: string) {
  const read = app.resource(recentMembers).get(groupId);
  const isRecent = read && Date.now() - read.readAt < RECENT_MS;
  return isRecent && read.member_count === findConversation(app, groupId)?.member_count ? read : undefined;
}

function byUserId(held: Iterable<GroupMember>, added: readonly GroupMember[]): Map<string, GroupMember> {
  return new Map([...held, ...added].map((member) => [member.user_id, member]));
}

/** The count also tells of changes that came with a reload of the list, while no events arrived. */
function membersStamp(app: AppRuntime): string {
  const count = findConversation(app, app.slice(openConversation).get().activeConversationId)?.member_count;
  return `${app.slice(openGroupChanges).get().groupDetailsRevision}:${count}`;
}

/** Empty unless the open chat is a group whose members the user may see. */
function openGroupId(app: AppRuntime): string {
  const id = app.slice(openConversation).get().activeConversationId;
  const chat = id && isAdmitted(app) ? findConversation(app, id) : undefined;
  return chat?.type === "group" && !isExternalServiceChat(chat, userFactsOf(app)) ? id : "";
}
