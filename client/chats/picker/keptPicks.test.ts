import { expect, onTestFinished, test, vi } from "vitest";
import { storageOver } from "../../conversations/testing/runningClient.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { contactDiscovery } from "../../session/contacts/contactDiscovery.ts";
import { keptPicks } from "./keptPicks.ts";
import { endPicking, memberSelection, pickedMembers, pickFor } from "./memberSelection.ts";
import { toggleGroupMemberCandidate } from "./toggleGroupMemberCandidate.ts";

test("picked people and pasted numbers outlive the page until they have joined, and the key in a photo's address does not", () => {
  const stored = new Map<string, string>();
  vi.stubGlobal("localStorage", storageOver(stored));
  onTestFinished(() => void vi.unstubAllGlobals());
  const openPage = () => {
    const app = createAppRuntime([]);
    app.beginAccount("pavel");
    app.resource(keptPicks);
    pickFor(app, "group");
    return app;
  };
  const avatarSrc = "https://velmo.example/photo?access_token=secret";
  const first = openPage();
  toggleGroupMemberCandidate(first, { id: "olga", label: "Ольга", avatarSrc });
  first.slice(contactDiscovery).set({ contactsInput: "+79991234567" });
  expect([...stored.values()].join()).not.toContain("secret");
  const second = openPage();
  expect(pickedMembers(second.slice(memberSelection).get())).toEqual([{ id: "olga", label: "Ольга" }]);
  expect(second.slice(contactDiscovery).get().contactsInput).toBe("+79991234567");
  endPicking(second, "group");
  expect(stored.size).toBe(0);
});
