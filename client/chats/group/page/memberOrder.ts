import { queryMatcher } from "../../../conversations/display/layoutTolerantQuery.ts";
import type { GroupMember } from "../../../records/conversation.ts";

/** More rows than the tallest window shows at once. */
const FIRST_SCREEN = 48;
const { compare } = new Intl.Collator("ru", { sensitivity: "base", numeric: true });

export function memberName({ display_name, phone_hint, user_id }: GroupMember): string {
  return display_name?.trim() || phone_hint || user_id;
}

export function membersMatching(members: readonly GroupMember[], query: string): readonly GroupMember[] {
  if (!query.trim()) return members;
  const matches = queryMatcher(query);
  return members.filter((member) => matches(`${memberName(member)} ${member.phone_hint ?? ""}`));
}

/**
 * Alphabetically. Comparing names is slow, and thousands of them would hold up the page: the first screen takes one
 * pass, and the rest is sorted when somebody scrolls to it.
 */
export function membersByName(members: readonly GroupMember[]): Pick<readonly GroupMember[], "length" | "at"> {
  let sorted = firstByName(members);
  return {
    length: members.length,
    at(index) {
      if (index >= sorted.length && sorted.length < members.length) sorted = members.toSorted(compareMembers);
      return sorted[index];
    },
  };
}

function firstByName(members: readonly GroupMember[]): GroupMember[] {
  const first: GroupMember[] = [];
  let last: GroupMember | undefined;
  for (const member of members) {
    if (last && compareMembers(member, last) > 0) continue;
    if (first.push(member) < 2 * FIRST_SCREEN) continue;
    first.sort(compareMembers).length = FIRST_SCREEN;
    last = first.at(-1);
  }
  return first.sort(compareMembers).slice(0, FIRST_SCREEN);
}

function compareMembers(a: GroupMember, b: GroupMember): number {
  return compare(memberName(a), memberName(b)) || (a.user_id < b.user_id ? -1 : 1);
}
