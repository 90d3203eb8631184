import { keptForms } from "../../frame/forms/oldTyped.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { contactDiscovery } from "../../session/contacts/contactDiscovery.ts";
import { memberSelection, type PickedMember } from "./memberSelection.ts";

const PREFIX = "choice:members:";
const NUMBERS = "choice:numbers";

/** The picks, and the numbers pasted to find more, outlive their page as what is typed into a form does. */
export const keptPicks = defineResource("keptPicks", "account", (app) => {
  const { forms, store } = app.resource(keptForms);
  const selection = app.slice(memberSelection);
  const earlier: Record<string, readonly PickedMember[]> = {};
  for (const [name, { typed }] of Object.entries(forms.getState())) {
    if (name.startsWith(PREFIX) && typed.members) {
      earlier[name.slice(PREFIX.length)] = typed.members as readonly PickedMember[];
    }
  }
  selection.set(({ picked }) => ({ picked: { ...earlier, ...picked } }));
  const discovery = app.slice(contactDiscovery);
  const { numbers = "" } = forms.getState()[NUMBERS]?.typed ?? {};
  discovery.set(({ contactsInput }) => ({ contactsInput: contactsInput || String(numbers) }));
  const stopNumbers = discovery.store.subscribe(({ contactsInput }) =>
    store(NUMBERS, { typed: { numbers: contactsInput }, base: {}, aside: {} }),
  );
  const stop = selection.store.subscribe(({ picked }, before) => {
    for (const [pickedFor, held] of Object.entries(picked)) {
      // In a browser, a photo's address holds the session's key, and would soon lead nowhere.
      const members = held.map(({ id, label }) => ({ id, label }));
      if (held !== before.picked[pickedFor]) store(PREFIX + pickedFor, { typed: { members }, base: {}, aside: {} });
    }
  });
  app.account?.signal.addEventListener("abort", stop);
  app.account?.signal.addEventListener("abort", stopNumbers);
});
