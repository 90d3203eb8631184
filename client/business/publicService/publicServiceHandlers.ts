import { refreshCallConfig } from "../../calls/state/callConfiguration.ts";
import { upsertCallSnapshot } from "../../calls/state/callIntake.ts";
import { beginEntry, mayInterrupt } from "../../calls/state/interruption.ts";
import type { ServiceLine } from "../../conversations/display/serviceChats.ts";
import type { SpacePagePlace } from "../../conversations/opening/returnContext.ts";
import { applyQueueCallSettings, serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import {
  apiCallQueue,
  apiOpenQueueConversation,
  apiSendQueueMessage,
  type OpenedServiceChat,
} from "../../core/endpoints/serviceQueues.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, type Login } from "../../session/login.ts";
import { publicService, readServiceProfile } from "./publicServiceState.ts";

export interface PublicServiceHandlers {
  /** With the place in a space's page from which it was opened, its back button leads there. */
  openPublicServiceProfile(spaceId: string, returnToSpaceDetails?: SpacePagePlace): Promise<void>;
  /** Opens the user's own chat with a line. Tells whether it was opened. */
  openServiceQueueConversation(line: ServiceLine, intent?: number): Promise<boolean>;
  /** Writes to a line of the profile, and shows the chat there. Tells whether the message has been sent. */
  sendServiceRequestMessage(lineId: string, text: string): Promise<boolean>;
  callServiceQueue(lineId: string): Promise<void>;
  /** Learns from the space's profile whether a queue takes calls, once for each queue. */
  readQueueCalls(line: ServiceLine): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    publicService: PublicServiceHandlers;
  }
}

/** A login that lasts as long as the user goes nowhere else. */
interface Visit extends Login {
  readonly intent: number;
  /** The same person, wherever they are. */
  isSignedIn(): boolean;
}

export function createPublicServiceHandlers(app: AppRuntime): PublicServiceHandlers {
  const store = app.slice(publicService);

  function beginVisit(intent = app.do.navigation.beginNavigationIntent()): Visit | null {
    const login = currentLogin(app);
    if (!login || !app.do.navigation.isNavigationIntentCurrent(intent)) return null;
    const isCurrent = () => login.isCurrent() && app.do.navigation.isNavigationIntentCurrent(intent);
    return { ...login, intent, isCurrent, isSignedIn: login.isCurrent };
  }

  /** The chat joins the list whatever the user has done meanwhile; it opens only if they are still waiting for it. */
  async function openFromAnswer<Answer extends OpenedServiceChat>(
    visit: Visit,
    whatFailed: string,
    request: () => Promise<Answer>,
  ): Promise<Answer | null> {
    const upsertAnswer = app.do.conversations.expectConversation();
    app.do.status.setErrorText("");
    try {
      const answer = await request();
      if (!visit.isSignedIn()) return null;
      upsertAnswer({ ...answer.conversation, service_state: answer.state ?? answer.conversation.service_state });
      if (!visit.isCurrent()) return answer;
      app.do.navigation.showInList();
      app.do.opening.selectConversation(answer.conversation.id, { messageNavigationIntent: visit.intent });
      return answer;
    } catch (error) {
      if (visit.isCurrent()) app.do.status.showFailedAction(error, whatFailed);
      return null;
    }
  }

  /** Until the work ends, the same line takes no second press, and the others stay open. */
  async function onLine<Result>(
    lineId: string,
    work: (visit: Visit, spaceId: string) => Promise<Result>,
  ): Promise<Result | null> {
    const { profile, busyLineIds } = store.get();
    const visit = profile && !busyLineIds.includes(lineId) ? beginVisit() : null;
    if (!profile || !visit) return null;
    store.set({ busyLineIds: [...busyLineIds, lineId] });
    try {
      return await work(visit, profile.space_id);
    } finally {
      store.set((held) => ({ busyLineIds: held.busyLineIds.filter((id) => id !== lineId) }));
    }
  }

  return {
    async openPublicServiceProfile(spaceId, returnToSpaceDetails) {
      const visit = beginVisit();
      if (!visit) return;
      store.set({ profile: null, profileError: "" });
      const panel = { type: "public-service-profile", spaceId, returnToSpaceDetails } as const;
      app.do.navigation.openDetailsPanel(panel);
      const isWanted = () => visit.isSignedIn() && app.slice(navigation).get().detailsPanel === panel;
      try {
        const profile = await readServiceProfile(visit.accessToken, spaceId);
        if (!visit.isSignedIn()) return;
        applyQueueCallSettings(app, profile.entries);
        if (isWanted()) store.set({ profile });
      } catch (error) {
        if (isWanted()) store.set({ profileError: describeFailure(error, "Клиентский сервис сейчас недоступен.") });
      }
    },

    async openServiceQueueConversation({ spaceId, folderId }, intent) {
      const visit = beginVisit(intent);
      if (!visit) return false;
      const answer = await app.do.status.whileBusy(() =>
        openFromAnswer(visit, "Не удалось открыть обращение.", () =>
          apiOpenQueueConversation(visit.accessToken, spaceId, folderId),
        ),
      );
      return answer !== null && visit.isCurrent();
    },

    async sendServiceRequestMessage(lineId, text) {
      const answer = await onLine(lineId, async (visit, spaceId) => {
        const sent = await openFromAnswer(visit, "Не удалось отправить обращение.", () =>
          apiSendQueueMessage(visit.accessToken, spaceId, lineId, { body: text }),
        );
        // Whoever has gone elsewhere takes it for sent.
        if (!sent && visit.isSignedIn() && !visit.isCurrent())
          app.do.status.setNotice("Обращение не отправлено. Его текст ждёт на странице сервиса.");
        return sent;
      });
      return answer !== null;
    },

    async callServiceQueue(lineId) {
      if (!(await mayInterrupt(app))) return;
      await onLine(lineId, async (visit, spaceId) => {
        const entry = beginEntry(app);
        // The chat would put aside a call that the user has answered meanwhile.
        const isCurrent = () => visit.isCurrent() && !entry.isOvertaken();
        await refreshCallConfig(app);
        if (!isCurrent()) return;
        const answer = await openFromAnswer({ ...visit, isCurrent }, "Не удалось начать звонок.", () =>
          apiCallQueue(visit.accessToken, spaceId, lineId),
        );
        if (!answer) return;
        if (visit.isCurrent() || entry.isOvertaken()) await app.do.calls.enterPlacedCall(answer, entry);
        else upsertCallSnapshot(app, answer.call);
      });
    },

    async readQueueCalls({ spaceId, folderId }) {
      const login = currentLogin(app);
      if (!login || folderId in app.slice(serviceQueues).get().callEnabledByQueue) return;
      const profile = await readServiceProfile(login.accessToken, spaceId).catch(() => null);
      if (!login.isCurrent()) return;
      // A queue that the profile does not name takes no calls.
      applyQueueCallSettings(app, [{ space_folder_id: folderId }, ...(profile?.entries ?? [])]);
    },
  };
}
