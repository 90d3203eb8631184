import { describe, expect, test } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { startClient, startServer, until } from "../conversations/testing/runningClient.ts";
import type { VideoEffectMode } from "../records/session.ts";
import { refreshAccessToken } from "../session/lifecycle/tokenRefresh.ts";
import { mergeVideoEffect } from "../session/record/sessionRecordRules.ts";
import { type Answer, ANNA, BORIS, offline, refusal } from "../session/testing/scriptedServer.ts";
import { createSessionRig, settle } from "../session/testing/sessionRig.ts";
import { currentSession } from "../session/sessionState.ts";
import { connectionList } from "./connections/connectionList.ts";
import { deviceList } from "./devices/deviceList.ts";
import { settingsFeature } from "./feature.ts";
import { preferenceSaves } from "./preferences/preferenceSaves.ts";
import { createSettingsHandlers } from "./settingsHandlers.ts";

const LOOK = "PUT /v1/auth/devices/me";
const PROFILE = "PUT /v1/profile/me";
const UPLOAD = "POST /v1/profile/me/video-backgrounds";
const MIB = 1024 * 1024;

const echoProfile: Answer = ({ body }) => ({ user: ANNA, ...body });

async function signedIn() {
  const handlers = { settings: createSettingsHandlers };
  const rig = createSessionRig({ features: [{ handlers }] });
  await rig.start(rig.server.session(ANNA));
  return { ...rig, settings: rig.app.do.settings };
}

describe("the look of the device", () => {
  test("shows at once, takes no second change meanwhile, and returns alone when refused", async () => {
    const { app, server, settings, state, stored } = await signedIn();
    server.answer(LOOK, refusal(500));
    const release = server.hold(LOOK);
    const saving = settings.setAppearance("dark");
    await settings.setLightTheme("telegram");
    expect(state().session?.currentDevice).toMatchObject({ appearance: "dark", light_theme: "mint" });

    const renewed = await refreshAccessToken(app);
    app.do.session.updateSession((session) => ({ ...session, muteNewPublicSpaceGroups: true }));
    release();
    await saving;

    const expected = { accessToken: renewed, muteNewPublicSpaceGroups: true, currentDevice: { appearance: "system" } };
    expect(state()).toMatchObject({
      session: expected,
      errorText: expect.stringContaining("Не удалось изменить оформление. Попробуйте позже."),
    });
    expect(stored()).toMatchObject(expected);
    expect(server.sent(LOOK).map(({ body }) => body)).toEqual([{ appearance: "dark", light_theme: "mint" }]);
  });

  test.for<[string, Answer]>([
    ["confirmation", ({ body }) => ({ current_device: body })],
    ["failure", offline],
  ])("a late %s does not reach the next person", async ([, answer]) => {
    const { app, server, settings, state } = await signedIn();
    const gate = Promise.withResolvers<void>();
    server.answer(LOOK, (request) => gate.promise.then(() => answer(request)));
    const saving = settings.setAppearance("dark");
    await app.do.session.signOut();
    await app.do.session.storeNewSession(server.issue(BORIS));
    gate.resolve();
    await saving;
    expect(state()).toMatchObject({ session: { user: BORIS, currentDevice: { appearance: "system" } }, errorText: "" });
  });
});

describe("the video effect", () => {
  test.for<[VideoEffectMode, VideoEffectMode]>([
    ["none", "virtual_background"],
    ["blur", "blur"],
  ])("choosing a background turns %s into %s", async ([before, after]) => {
    const { server, settings, state } = await signedIn();
    server.answer(PROFILE, echoProfile);
    await settings.setVideoEffectMode(before);
    await settings.selectVideoBackground("forest-gradient");
    const effect = { mode: after, blur_radius: 10, selected_background_id: "forest-gradient" };
    expect(server.sent(PROFILE).at(-1)?.body).toEqual({ video_effect: effect });
    expect(state().session?.videoEffect).toEqual(effect);
  });

  test("returns when the server refuses it", async () => {
    const { server, settings, state } = await signedIn();
    server.answer(PROFILE, refusal(500));
    await settings.selectVideoBackground("forest-gradient");
    expect(state()).toMatchObject({
      session: { videoEffect: mergeVideoEffect() },
      errorText: expect.stringContaining("Не удалось выбрать фон. Попробуйте позже."),
    });
  });

  test.for([
    { type: "image/png", size: 5 * MIB, errorText: "" },
    { type: "image/png", size: 5 * MIB + 1, errorText: "Файл фона должен быть меньше 5 МБ." },
    { type: "image/gif", size: 1, errorText: "Поддерживаются PNG, JPEG, WEBP, HEIC и HEIF." },
  ])("a background of $size bytes of $type", async ({ type, size, errorText }) => {
    const { server, settings, state } = await signedIn();
    server.answer(UPLOAD, echoProfile);
    await settings.uploadVideoBackground(new File([new Uint8Array(size)], "room", { type }));
    expect(state().errorText).toBe(errorText);
    expect(server.sent(UPLOAD)).toHaveLength(errorText ? 0 : 1);
  });
});

test("the profile opens with another device's change, and its late answer undoes no save", async () => {
  const { server } = await startServer();
  const { app } = await startClient(server);
  app.add(settingsFeature);
  await server.request(PEOPLE.pavel.id, PROFILE, { first_name: "Паша" });
  const answer = server.faults.hold("GET /v1/profile/me", { times: 1 });
  app.do.ownProfile.openOwnProfile();
  await answer.next();
  await app.do.settings.saveMuteNewPublicSpaceGroups(true);
  answer.remove();
  await until(() => currentSession(app)?.user.first_name === "Паша");
  expect(currentSession(app)?.muteNewPublicSpaceGroups).toBe(true);
});

test("a server that keeps its own thread preference has not saved ours", async () => {
  const { app, server, settings, state } = await signedIn();
  const before = state().session;
  server.answer(PROFILE, () => ({ user: ANNA }));
  await settings.saveHideThreadsFromChatLists(true);
  expect(state().session).toBe(before);
  expect(app.slice(preferenceSaves).get().hideThreadsFromChatLists).toEqual({
    error: "Не удалось сохранить отображение тредов. Попробуйте ещё раз.",
  });

  server.answer(PROFILE, echoProfile);
  await settings.saveHideThreadsFromChatLists(true);
  expect(server.sent(PROFILE).at(-1)?.body).toEqual({ hide_threads_from_chat_lists: true });
  expect(state().session).toMatchObject({ hideThreadsFromChatLists: true, threadListPreferenceRevision: 1 });
});

test("a list ignores an overtaken answer and keeps its content through a failure", async () => {
  const { app, server, settings } = await signedIn();
  const route = "GET /v1/auth/devices";
  server.answer(route, () => ({ devices: [{ device_id: "old" }] }));
  const release = server.hold(route);
  const slow = settings.loadDevices();
  await settle();
  server.answer(route, () => ({ devices: [{ device_id: "new" }] }));
  await settings.loadDevices();
  release();
  await slow;
  server.answer(route, refusal(500));
  await settings.loadDevices();
  expect(app.slice(deviceList).get()).toMatchObject({
    items: [{ device_id: "new" }],
    loading: false,
    error: expect.stringContaining("Не удалось загрузить активные сеансы. Попробуйте позже."),
  });
});

test("an empty list that the server sends as null is an empty list", async () => {
  const { app, server, settings, state } = await signedIn();
  app.do.session.updateSession((session) => ({ ...session, videoBackgrounds: [{ id: "last", asset_url: "/last" }] }));
  server.answer("GET /v1/auth/devices", () => ({ devices: null }));
  server.answer("GET /v1/profile/me/oauth-connections", () => ({ connections: [{ id: "crm" }] }));
  server.answer("GET /v1/profile/me/oauth-connections/crm", () => ({ id: "crm", usage: null }));
  server.answer("DELETE /v1/profile/me/video-backgrounds/last", () => ({ user: ANNA, video_backgrounds: null }));
  await Promise.all([settings.loadDevices(), settings.loadOAuthConnections(), settings.deleteVideoBackground("last")]);
  await settings.loadOAuthConnectionUsage("crm");
  expect(app.slice(deviceList).get().items).toEqual([]);
  expect(app.slice(connectionList).get().items).toEqual([{ id: "crm", usage: [] }]);
  expect(state().session?.videoBackgrounds).toEqual([]);
});
