import { randomUUID } from "node:crypto";
import { Refusal } from "../http/replies.ts";
import type { Device, Organisation, User } from "../organisation.ts";
import { timeText } from "../timeText.ts";
import { photoAddress } from "./photos.ts";

export function addUser(organisation: Organisation, details: Partial<User>): User {
  const user: User = {
    id: randomUUID(),
    phone: "",
    firstName: "",
    lastName: "",
    isVirtual: false,
    isModerator: false,
    photoVersion: 0,
    acceptedTermsEdition: 0,
    availability: { kind: "available", revision: 0 },
    appearsOnline: false,
    devices: new Map(),
    folders: [],
    conversationIds: new Set(),
    directChatIds: new Map(),
    ...details,
  };
  organisation.users.set(user.id, user);
  return user;
}

export function userById(organisation: Organisation, id: string): User {
  const user = organisation.users.get(id);
  if (!user) throw new Refusal(404, "user_not_found", "Пользователь не найден.");
  return user;
}

export function displayName(user: User): string {
  return `${user.firstName} ${user.lastName}`.trim() || phoneHint(user);
}

export function phoneHint(user: User): string {
  return user.phone ? `***${user.phone.slice(-4)}` : "";
}

/** Whether two people have a direct chat, a space or a group in common. Clients don't get to know their operators. */
export function areAcquainted(organisation: Organisation, one: User, other: User): boolean {
  return (
    one === other ||
    one.directChatIds.has(other.id) ||
    organisation.spaces.values().some(({ roles }) => roles.has(one.id) && roles.has(other.id)) ||
    [...one.conversationIds.intersection(other.conversationIds)].some(
      (id) => !organisation.conversations.get(id)?.service,
    )
  );
}

/** A person as others see them, in member lists, searches and contacts. */
export function personRecord(user: User) {
  return {
    user_id: user.id,
    first_name: user.firstName,
    last_name: user.lastName,
    display_name: displayName(user),
    phone_hint: phoneHint(user),
    phone_last4: user.phone.slice(-4),
    avatar_url: photoAddress("users", user),
    avatar_version: user.photo ? user.photoVersion : 0,
    is_virtual: user.isVirtual,
  };
}

/** A person under the name that this reader has given them, if any. */
export function nameFor(reader: User, person: User): string {
  return displayName({ ...person, ...reader.personalNames?.get(person.id) });
}

export function ownUserRecord(user: User) {
  const { user_id: id, phone_hint: _hint, ...person } = personRecord(user);
  return { id, ...person, has_phone: user.phone !== "", profile_completed_at: timeText(user.profileCompletedAt) ?? "" };
}

/** The user's device of this id, registered when it is new. */
export function deviceOf(user: User, deviceId: string): Device {
  const device = user.devices.get(deviceId) ?? { platform: "", appearance: "system", lightTheme: "mint" };
  user.devices.set(deviceId, device);
  return device;
}

export function deviceRecord(user: User, deviceId: string) {
  const { platform, appearance, lightTheme } = deviceOf(user, deviceId);
  return { device_id: deviceId, platform, appearance, light_theme: lightTheme };
}
