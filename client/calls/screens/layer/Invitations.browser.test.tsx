import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import "../../../look/base.css";
import { AppBanners } from "../../../core/banners/AppBanners.tsx";
import { AppContext } from "../../../runtime/context.ts";
import { createAppRuntime } from "../../../runtime/runtime.ts";
import { callSigns } from "../../state/callState.ts";
import { Invitations } from "./Invitations.tsx";

test("an invitation does not cover what was said before it came", async () => {
  const app = createAppRuntime([]);
  await render(
    <AppContext value={app}>
      <AppBanners error="Нет связи" onDismissError={() => {}} notice={null} onDismissNotice={() => {}} />
      <Invitations />
    </AppContext>,
  );
  app.slice(callSigns).set({ ringingConference: { id: "c", title: "Планёрка", status: "ongoing" } });
  const boxOf = (text: string) => page.getByText(text).element().getBoundingClientRect();
  await expect.element(page.getByText("Планёрка")).toBeVisible();
  expect(boxOf("Нет связи").top).toBeGreaterThan(boxOf("Планёрка").bottom);
});
