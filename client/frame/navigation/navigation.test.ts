import { expect, test, vi } from "vitest";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { createNavigationHandlers } from "./navigationHandlers.ts";
import { navigation } from "./navigationState.ts";

test("a search ends when the user goes elsewhere in the list, not when the list turns by itself", () => {
  const app = createAppRuntime([{ handlers: { navigation: createNavigationHandlers } }]);
  const place = () => app.slice(navigation).get();
  app.do.navigation.selectSidebarScope({ kind: "folder", id: "bank" });
  app.do.navigation.setSidebarQuery("Марина");
  app.do.navigation.turnList({ sidebarScope: null });
  expect(place()).toMatchObject({ sidebarScope: null, sidebarQuery: "Марина" });
  app.do.navigation.selectSidebarFilter("channel");
  expect(place()).toMatchObject({ sidebarFilter: "channel", sidebarQuery: "" });
});

test("the page's address names a message until the user goes elsewhere", () => {
  const replaceState = vi.fn();
  vi.stubGlobal("location", new URL("https://chat.example/?conversation=c&message=m&embed=1"));
  vi.stubGlobal("history", { state: null, replaceState });
  const app = createAppRuntime([{ handlers: { navigation: createNavigationHandlers } }]);
  app.do.navigation.beginMessageNavigation("c", "m");
  app.do.navigation.beginNavigationIntent();
  expect(replaceState).not.toHaveBeenCalled();
  app.do.navigation.beginNavigationIntent();
  vi.unstubAllGlobals();
  expect(String(replaceState.mock.lastCall?.[2])).toBe("https://chat.example/?embed=1");
});
