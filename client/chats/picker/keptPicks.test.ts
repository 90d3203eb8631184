import { expect, onTestFinished, test, vi } from "vitest";
import { storageOver } from "../../conversations/testing/runningClient.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { keptPicks } from "./keptPicks.ts";
import { memberSelection, pickedMembers, pickFor } from "./memberSelection.ts";
import { toggleGroupMemberCandidate } from "./toggleGroupMemberCandidate.ts";

test("picked people outlive the page, and the session's key in their photos' addresses does not", () => {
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
  toggleGroupMemberCandidate(openPage(), { id: "olga", label: "Ольга", avatarSrc });
  expect([...stored.values()].join()).not.toContain("secret");
  expect(pickedMembers(openPage().slice(memberSelection).get())).toEqual([{ id: "olga", label: "Ольга" }]);
});
