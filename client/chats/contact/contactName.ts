import { apiDeleteContact, apiRenameContact } from "../../core/endpoints/contacts.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { Contact } from "../../records/user.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { storeContact } from "../../session/contacts/contactBook.ts";
import { currentLogin } from "../../session/login.ts";

/** What the user calls a person. Nobody else sees it. */
export interface PrivateName {
  readonly firstName: string;
  readonly lastName: string;
}

export function privateNameOf(contact: Contact | undefined): PrivateName {
  return { firstName: contact?.first_name ?? "", lastName: contact?.last_name ?? "" };
}

export function joinedName({ firstName, lastName }: PrivateName): string {
  return `${firstName.trim()} ${lastName.trim()}`.trim();
}

/** Leaves the person's page for the chat, where the new name shows. Throws what the server has refused. */
export async function saveContactName(app: AppRuntime, userId: string, name: PrivateName): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const page = app.slice(navigation).get().detailsPanel;
  const contact = await apiRenameContact(login.accessToken, userId, name);
  if (!login.isCurrent()) return;
  storeContact(app, userId, contact);
  if (app.slice(navigation).get().detailsPanel === page) app.do.navigation.closeDetailsPanel();
  app.do.status.setNotice("Имя контакта сохранено.");
}

export async function resetContactName(app: AppRuntime, userId: string): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  await apiDeleteContact(login.accessToken, userId);
  if (!login.isCurrent()) return;
  storeContact(app, userId);
  app.do.status.setNotice("Личное имя контакта сброшено.");
}
