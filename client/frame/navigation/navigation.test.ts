import { expect, test } from "vitest";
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
