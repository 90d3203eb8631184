/*
 * Drives the video page in a browser against a scripted server, with the real session, status and
 * settings handlers. openPage prepares the network, the runtime and a session before rendering,
 * and returns the server so that a test can script its replies. One test follows a background from
 * choice to deletion, the other covers a device without effects.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { createStatusHandlers } from "../../frame/status/statusHandlers.ts";
import { holdSession } from "../../session/lifecycle/heldSession.ts";
import { createSessionHandlers } from "../../session/sessionHandlers.ts";
import { ANNA, createScriptedServer } from "../../session/testing/scriptedServer.ts";
import { createSettingsHandlers } from "../settingsHandlers.ts";
import { standardVideoBackgroundById } from "../../calls/engine/effects/videoBackgrounds.ts";
import { VideoPage } from "./VideoPage.tsx";
import "../../look/base.css";

/**
 * Borrows a standard picture, because an own background with no address would be shown as the
 * black one.
 */
const OWN = { id: "own", asset_url: standardVideoBackgroundById("slate-gradient").image };

async function openPage() {
  const server = createScriptedServer();
  vi.stubGlobal("fetch", server.fetch);
  onTestFinished(() => void vi.unstubAllGlobals());
  const handlers = { session: createSessionHandlers, status: createStatusHandlers, settings: createSettingsHandlers };
  const app = createAppRuntime([{ handlers }]);
  // The page reads the own backgrounds from the session, so it must be held before the render.
  holdSession(app, server.session(ANNA, { videoBackgrounds: [OWN] }));
  const page = await render(
    <AppContext value={app}>
      <VideoPage />
    </AppContext>,
  );
  return { server, page };
}

test("an own background is chosen, shown, and deleted", async () => {
  const { server, page } = await openPage();
  // Echoes the sent fields, so the confirmed effect equals the chosen one.
  server.answer("PUT /v1/profile/me", ({ body }) => ({ user: ANNA, ...body }));
  // The reply has no list of backgrounds, which the handler must take as an empty list for the
  // last card to vanish.
  server.answer("DELETE /v1/profile/me/video-backgrounds/own", () => ({ user: ANNA }));
  const own = page.getByRole("button", { name: "Пользовательский фон" });

  await own.click();
  await expect.element(own).toHaveAttribute("aria-pressed", "true");
  // Nobody pressed this mode: choosing a background while no effect is on switches it.
  await expect.element(page.getByRole("radio", { name: "Фон", exact: true })).toBeChecked();
  await expect
    .element(page.getByText("будет использоваться фон из выбранной карточки.", { exact: false }))
    .toBeVisible();

  await page.getByRole("button", { name: "Удалить" }).click();
  await expect.element(own).not.toBeInTheDocument();
});

test("where the test for effects fails, the page says so and changes nothing", async () => {
  // The spy must be in place before openPage, since support is tested during the first render.
  const getContext = vi.spyOn(HTMLCanvasElement.prototype, "getContext").mockImplementation(() => {
    throw new Error("No graphics");
  });
  onTestFinished(() => getContext.mockRestore());
  const { page } = await openPage();
  await expect.element(page.getByText("фон и размытие пока недоступны", { exact: false })).toBeVisible();
  await expect.element(page.getByRole("radio", { name: "Без эффекта" })).toBeChecked();
  // A disabled fieldset also disables the controls inside it, which the :enabled selector takes
  // into account even where they have no disabled attribute of their own.
  expect(page.container.querySelectorAll(":is(button, input):enabled")).toHaveLength(0);
});
