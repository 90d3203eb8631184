/*
 * Draws the settings page of a space: a head with its menu, a tab bar, and the panels of the tabs
 * opened so far. The space's facts and the loaded parts settle which tabs are offered; the panel,
 * an unpaid bill and the user's choice settle which of them is shown. Panels wait until both the
 * roster and the parts are there. An opened tab stays mounted under Activity, and its panel sees
 * to the loading of its own data.
 */
import { Activity, useLayoutEffect, useRef, useState } from "react";
import { isSuspended } from "../../conversations/list/conversationList.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { AdminPage } from "../../look/administration/AdminPage.tsx";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { Tabs } from "../../look/controls/Tabs.tsx";
import { MenuItem } from "../../look/overlays/Menu.tsx";
import type { SpaceSettingsTab } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { SpaceHead } from "./SpaceHead.tsx";
import type { SpaceTab } from "./SpaceTab.ts";
import { useSpaceParts } from "./spaceTabs.ts";
import { useOfferedTabs } from "./useOfferedTabs.ts";
import { useLazySectionLoad } from "./useLazySectionLoad.ts";
import { useSpaceFacts, type SpaceFacts } from "./useSpaceFacts.ts";
import "./SpaceDetailsPage.css";

export function SpaceDetailsPage({ panel }: { panel: DetailsPanel<"space-details"> }) {
  const app = useApp();
  const { navigation } = app.do;
  const facts = useSpaceFacts(panel.spaceId);
  const { roster } = facts;
  const parts = useSpaceParts();
  const tabs = useOfferedTabs(parts?.tabs, facts);
  // The user's choice holds until the page is sent to a tab again.
  const [choice, setChoice] = useState<{ tab: SpaceSettingsTab; panel: typeof panel } | null>(null);
  // An unpaid space leads to its bill, and stays there once that is paid.
  const [unpaid, setUnpaid] = useState<typeof panel | null>(null);
  // State is set during render here, so the guard is what ends the re-rendering. The panel object
  // itself is remembered: it still matches after the payment, while a new panel object makes the
  // page look at the space anew.
  if (isSuspended(facts.space) && unpaid !== panel) setUnpaid(panel);
  const asked = unpaid === panel ? "billing" : panel.tab;
  // A choice outlives a new panel that names no tab. If the user picked "groups" and a new panel
  // asks for "billing", the choice belongs to the old object and billing wins; without a tab in
  // that panel, groups would stay.
  const wanted = choice && (choice.panel === panel || !panel.tab) ? choice.tab : asked;
  // The wanted tab may not be offered, or not yet, while the parts or the server's answer are
  // awaited. Members stands in until it turns up, and `wanted` is kept, so the page then moves
  // there by itself.
  const shown = tabs.find(({ id }) => id === wanted)?.id ?? "members";
  const standsAlone = tabs.find(({ id }) => id === shown)?.standsAlone === true;
  const [lastInBar, setLastInBar] = useState<SpaceSettingsTab>("members");
  // Remembers where `onBack` leads: the last tab shown that did not hide the bar.
  if (!standsAlone && lastInBar !== shown) setLastInBar(shown);
  const [visited, setVisited] = useState<readonly SpaceSettingsTab[]>([]);
  // Before the parts arrive `tabs` is empty and `shown` falls back to "members". Without the check
  // for `parts`, that stopgap would count as visited and its panel would be mounted later for
  // nothing.
  if (parts && !visited.includes(shown)) setVisited([...visited, shown]);

  const bar = useRef<HTMLDivElement>(null);
  // Runs before the browser paints, so a selected tab outside the visible stretch of the bar does
  // not first appear cut off.
  useLayoutEffect(() => {
    bar.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [shown]);

  return (
    <AdminPage label="Настройки пространства" onEscape={navigation.closeDetailsPanel}>
      <SpaceHead facts={facts}>
        {parts?.commands
          .filter((command) => command.isOffered(facts))
          .map((command) => (
            <MenuItem key={command.label(facts)} icon={command.icon} onSelect={() => void command.run(app, facts)}>
              {command.label(facts)}
            </MenuItem>
          ))}
        {tabs
          .filter(({ menuIcon }) => menuIcon)
          .map(({ id, label, menuIcon }) => (
            <MenuItem key={id} icon={menuIcon} onSelect={() => setChoice({ tab: id, panel })}>
              {label}
            </MenuItem>
          ))}
      </SpaceHead>
      <div ref={bar} className="spaceTabBar" hidden={standsAlone}>
        <Tabs
          className="pageTabs"
          label="Разделы пространства"
          options={tabs
            .filter(({ menuIcon }) => !menuIcon)
            .map(({ id, label, Count }) => ({ value: id, label, count: Count && <Count {...facts} /> }))}
          value={shown}
          onChange={(tab) => setChoice({ tab, panel })}
        />
      </div>
      {roster.loaded && parts ? (
        tabs
          .filter(({ id }) => visited.includes(id))
          .map((tab) => (
            <Activity key={tab.id} mode={tab.id === shown ? "visible" : "hidden"}>
              <TabPanel tab={tab} facts={facts} onBack={() => setChoice({ tab: lastInBar, panel })} />
            </Activity>
          ))
      ) : (
        <div className="adminBody">
          <SectionStatus
            waitingText="Загрузка пространства…"
            error={roster.error}
            retryLabel="Повторить загрузку"
            onRetry={roster.retry}
          />
        </div>
      )}
    </AdminPage>
  );
}

interface TabPanelProps {
  tab: SpaceTab;
  facts: SpaceFacts;
  onBack: () => void;
}

function TabPanel({ tab: { label, load, Section }, facts, onBack }: TabPanelProps) {
  const app = useApp();
  const { loaded, error, retry } = useLazySectionLoad(load?.run, facts.spaceId);
  // Data brought by something else counts too, so the section can be drawn while its own load is
  // still running or after it has failed. A tab without `load` is drawn at once.
  const isThere = loaded || !load || load.isHeld(app, facts.spaceId);
  // The status and the section can stand together: when held data is there and the load fails, the
  // error with its retry appears above the section.
  return (
    <div className="adminBody" role="tabpanel" aria-label={label}>
      {load && (error || !isThere) && (
        <SectionStatus waitingText={load.waitingText} retryLabel={load.retryLabel} error={error} onRetry={retry} />
      )}
      {isThere && <Section {...facts} onBack={onBack} />}
    </div>
  );
}
