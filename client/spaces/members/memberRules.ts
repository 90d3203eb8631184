import { foldText, matchesFolded } from "../../conversations/display/layoutTolerantQuery.ts";
import type { SpaceMember, SpaceRole } from "../../records/space.ts";
import { personName } from "../../records/user.ts";

export const ROLE_NAMES: Record<SpaceRole, string> = { owner: "Владелец", admin: "Администратор", member: "Участник" };

const { compare } = new Intl.Collator("ru");

export function spaceMemberName({ user, user_id }: Pick<SpaceMember, "user" | "user_id">): string {
  return personName(user) || user?.user_id || user_id;
}

export function isLeader(role: string | undefined): role is "owner" | "admin" {
  return role === "owner" || role === "admin";
}

/** `plain` is what stands for a role without rights, in the row of somebody else. */
export function roleLine(role: string | undefined, isOwnRow: boolean, plain = ROLE_NAMES.member): string {
  if (isOwnRow) return isLeader(role) ? `Вы · ${ROLE_NAMES[role]}` : "Вы";
  return isLeader(role) ? ROLE_NAMES[role] : plain;
}

/** The owner, the administrators, everybody else; each by name. */
export function byRoleAndName<Person extends { role?: string }>(
  people: readonly Person[],
  nameOf: (person: Person) => string,
): Person[] {
  return people
    .map((person) => ({
      person,
      rank: person.role === "owner" ? 0 : person.role === "admin" ? 1 : 2,
      name: nameOf(person).toLowerCase(),
    }))
    .sort((a, b) => a.rank - b.rank || compare(a.name, b.name))
    .map(({ person }) => person);
}

/** Those who hold each typed word. As ids count too, letters stand for no others here: half of the ids would match. */
export function matching<Item>(
  items: readonly Item[],
  query: string,
  wordsOf: (item: Item) => (string | false | undefined)[],
): readonly Item[] {
  const wanted = foldText(query.trim());
  if (!wanted) return items;
  return items.filter((item) => matchesFolded(foldText(wordsOf(item).filter(Boolean).join(" ")), [wanted]));
}

export function memberWords({ user, user_id }: SpaceMember) {
  return [user?.first_name, user?.last_name, user?.display_name, user_id];
}

export function rightsOverSpaceMember(member: SpaceMember, { userId, role }: { userId: string; role: SpaceRole }) {
  const isSubject = member.role !== "owner" && member.user_id !== userId;
  return { changeRole: isSubject && role === "owner", remove: isSubject && isLeader(role) };
}
