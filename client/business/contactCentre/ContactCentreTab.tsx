import { useCallback } from "react";
import { loadSpaceFolderList } from "../../conversations/spaceFolders/spaceFolderLoading.ts";
import { spaceFolders } from "../../conversations/spaceFolders/spaceFolders.ts";
import { apiListBridges } from "../../core/endpoints/serviceBridges.ts";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { useEditor, type Editor } from "../../look/administration/useEditor.ts";
import { Button } from "../../look/controls/Button.tsx";
import { ChartGlyph } from "../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { useServerData } from "../../session/useServerData.ts";
import { useFolderEntries } from "../../spaces/folders/useFolderEntries.ts";
import type { SpaceTab } from "../../spaces/page/SpaceTab.ts";
import type { SpaceFacts } from "../../spaces/page/useSpaceFacts.ts";
import { useSpaceBilling } from "../billing/useSpaceBilling.ts";
import { BridgesSection } from "../bridges/BridgesSection.tsx";
import type { Centre } from "./centre.ts";
import { ContactCentreOffer } from "./ContactCentreOffer.tsx";
import { LinesSection } from "./LinesSection.tsx";
import { PublicProfile } from "./PublicProfile.tsx";
import { readQueues } from "./queueRequests.ts";
import { enabledQueues, type Queue } from "./queueRules.ts";
import { QueuesSection } from "./QueuesSection.tsx";
import "./ContactCentreTab.css";

export const contactCentreTab: SpaceTab = {
  id: "bridges",
  label: "Контакт-центр",
  isOffered: ({ isManager }) => isManager,
  Section: ContactCentre,
};

function ContactCentre(facts: SpaceFacts) {
  const { openDetailsPanel } = useApp().do.navigation;
  const billing = useSpaceBilling(facts.spaceId);
  const openDashboard = () =>
    openDetailsPanel({ type: "space-service-dashboard", spaceId: facts.spaceId, returnTab: "bridges" });
  return (
    <>
      <header className="sectionHead sectionHead-tab">
        <div>
          <h3>Контакт-центр</h3>
          <p>Обработка клиентских обращений сотрудниками.</p>
        </div>
        <Button icon={ChartGlyph} disabled={facts.busy || !billing.hasContactCenter} onClick={openDashboard}>
          Открыть дашборд
        </Button>
      </header>
      {billing.hasContactCenter ? (
        <CentreSections {...facts} />
      ) : (
        <ContactCentreOffer billing={billing} busy={facts.busy} />
      )}
    </>
  );
}

function CentreSections(facts: SpaceFacts) {
  const { spaceId } = facts;
  const app = useApp();
  const { entries: folders, error: folderError, retry: retryFolders } = useFolderEntries(spaceId);
  const stored = useServerData(
    useCallback((token: string) => readQueues(token, spaceId), [spaceId]),
    "Не удалось загрузить очереди",
    // Queues are told to have changed with the folders that they are.
    useSlice(spaceFolders, ({ revision }) => revision),
  );
  const bridges = useServerData(
    useCallback(async (token: string) => (await apiListBridges(token, spaceId)).bridges ?? [], [spaceId]),
    "Не удалось загрузить подключения",
  );
  const queueEditor = useEditor<Queue>();
  const lineEditor = useEditor<Queue>();
  const error = folderError || stored.error;

  // All lists come at once, so that none pushes another away under the pointer.
  const centre: Centre | null =
    bridges.isSettled && folders && stored.data
      ? {
          facts,
          folders,
          queues: enabledQueues(folders, stored.data),
          bridges: bridges.data,
          async reload() {
            await Promise.all([loadSpaceFolderList(app, spaceId, true), stored.reload()]);
          },
        }
      : null;

  function retry() {
    if (folderError) retryFolders();
    if (stored.error) stored.retry();
  }

  return (
    <>
      <PublicProfile
        facts={facts}
        onOpen={() => void app.do.publicService.openPublicServiceProfile(spaceId, { spaceId, tab: "bridges" })}
      >
        {centre && <LinesSection centre={centre} editor={closing(lineEditor, queueEditor)} />}
      </PublicProfile>
      {(error || !centre) && <SectionStatus waitingText="Загружаем очереди…" error={error} onRetry={retry} />}
      {centre && (
        <>
          <BridgesSection centre={centre} bridges={bridges} />
          <QueuesSection centre={centre} editor={{ ...queueEditor, open: openQueue }} />
        </>
      )}
    </>
  );

  /** Somebody who edits a queue from its row keeps the line that they were writing. */
  function openQueue(queue?: Queue) {
    if (!queue) lineEditor.close();
    queueEditor.open(queue);
  }
}

/** One editor takes the place of the other. */
function closing(editor: Editor<Queue>, other: Editor<Queue>): Editor<Queue> {
  return {
    ...editor,
    open(target) {
      other.close();
      editor.open(target);
    },
  };
}
