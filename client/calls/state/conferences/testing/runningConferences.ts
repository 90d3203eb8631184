import { vi } from "vitest";
import { CHATS, PEOPLE } from "../../../../../platform/messenger/sample/facts.ts";
import { startClient, startServer, type LocalServer } from "../../../../conversations/testing/runningClient.ts";
import { navigation } from "../../../../frame/navigation/navigationState.ts";
import { statusLine } from "../../../../frame/status/statusLine.ts";
import type { Conference } from "../../../../records/conference.ts";
import type { JsonRecord } from "../../../../records/json.ts";
import { callSigns } from "../../callState.ts";
import { callsFeature, liveCallsFeature } from "../../feature.ts";
import { callAudioPlayer } from "../../ringing.ts";
import { activeConferenceOf, findConference } from "../../conferenceState.ts";
import { conferenceView } from "../../conferenceView.ts";

const { pavel, marina } = PEOPLE;

export const GROUP = CHATS.launch.id;
export const JOIN = "POST /v1/conferences/:id/join";
export const READ = "GET /v1/conferences/:id";
export const LEAVE = "POST /v1/conferences/:id/leave";

/** A running client with everything about calls, and short questions about it. */
export async function withConferences({ person = pavel }: { person?: { id: string } } = {}) {
  const { server } = await startServer();
  const client = await startClient(server, { personId: person.id });
  const { app } = client;
  const player = app.resource(callAudioPlayer);
  vi.spyOn(player, "unlock").mockResolvedValue();
  const setCall = vi.spyOn(player, "setCall");
  app.add(callsFeature);
  app.add(liveCallsFeature);
  return {
    ...client,
    server,
    active: () => activeConferenceOf(app),
    ringing: () => app.slice(callSigns).get().ringingConference,
    sound: () => setCall.mock.lastCall?.[0]?.kind,
    page: () => app.slice(navigation).get().detailsPanel,
    wait: () => app.slice(conferenceView).get().conferenceWait?.phase,
    notice: () => app.slice(statusLine).get().notice?.text,
    errorText: () => app.slice(statusLine).get().errorText,
    stored: (id: string) => findConference(app, id),
  };
}

/** What another person does. */
export async function act(server: LocalServer, person: { id: string }, route: string, body?: JsonRecord) {
  return (await server.request<{ conference: Conference }>(person.id, route, body)).conference;
}

export const begin = (server: LocalServer, person = marina, body?: JsonRecord) =>
  act(server, person, `POST /v1/conversations/${GROUP}/conference/start`, body);
