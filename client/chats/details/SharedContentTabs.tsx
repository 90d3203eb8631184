import { useState, type ReactNode } from "react";
import { Tabs } from "../../look/controls/Tabs.tsx";
import { Card } from "../../look/surfaces/Card.tsx";
import "./SharedContentTabs.css";

export interface ContentTab {
  readonly id: string;
  readonly label: string;
  readonly count: ReactNode;
  readonly panel: ReactNode;
}

/** The lower card of a person's or a group's page. It opens on the first tab, and draws only the chosen one. */
export function SharedContentTabs({ label, tabs }: { label: string; tabs: readonly ContentTab[] }) {
  const [activeId, setActiveId] = useState("");
  const active = tabs.find(({ id }) => id === activeId) ?? tabs[0];
  if (!active) return null;
  const options = tabs.map((tab) => ({
    value: tab.id,
    label: (
      <>
        {tab.label}
        <small>{tab.count}</small>
      </>
    ),
  }));
  return (
    <Card className="placeContent" aria-label="Общий контент">
      <Tabs counted label={label} options={options} value={active.id} onChange={setActiveId} />
      <div key={active.id} role="tabpanel" aria-label={active.label} tabIndex={0}>
        {active.panel}
      </div>
    </Card>
  );
}
