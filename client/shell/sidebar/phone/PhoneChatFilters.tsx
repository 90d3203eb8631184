import { useLayoutEffect, useRef, useState } from "react";
import { CHANNELS_ENABLED } from "../../../core/config/buildSettings.ts";
import { lazyMenu } from "../../../frame/layout/lazyMenu.tsx";
import { navigation, type SidebarFilter } from "../../../frame/navigation/navigationState.ts";
import { Tabs } from "../../../look/controls/Tabs.tsx";
import { ChevronDownGlyph } from "../../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { useDestinations } from "./useDestinations.ts";
import "./PhoneChatFilters.css";

interface FilterChip {
  value: SidebarFilter;
  label: string;
}

const CHANNEL_FILTERS: FilterChip[] = [
  { value: "threads", label: "Треды" },
  { value: "channel", label: "Каналы" },
];

const FILTERS: FilterChip[] = [
  { value: "all", label: "Все" },
  { value: "dm", label: "Личные" },
  { value: "group", label: "Группы" },
  ...(CHANNELS_ENABLED ? CHANNEL_FILTERS : []),
];

const Picker = lazyMenu(async () => (await import("./PhoneDestinationPicker.tsx")).PhoneDestinationPicker);

/** A phone has no rail: its filters and a few spaces and folders stand in one row above the list. */
export function PhoneChatFilters() {
  const app = useApp();
  const { shortcuts, ...choice } = useDestinations();
  const filter = useSlice(navigation, (place) => place.sidebarFilter);
  const [picking, setPicking] = useState(false);
  const row = useRef<HTMLDivElement>(null);
  const chosen = choice.selectedKey || filter;
  const options = [...FILTERS, ...shortcuts.map(({ key, title }) => ({ value: key, label: title }))];

  const chosenPlace = options.findIndex(({ value }) => value === chosen);
  useLayoutEffect(() => {
    row.current?.querySelectorAll('[role="tab"]')[chosenPlace]?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [chosenPlace, chosen]);

  function choose(value: string) {
    const shortcut = shortcuts.find(({ key }) => key === value);
    const chip = FILTERS.find((option) => option.value === value);
    if (shortcut) choice.selectDestination(shortcut);
    else if (chip) app.do.navigation.selectSidebarFilter(chip.value);
  }

  return (
    <div ref={row} className="phoneChips">
      <Tabs label="Тип чатов" options={options} value={chosen} onChange={choose} />
      <button
        type="button"
        className="tab"
        aria-label="Все пространства и папки"
        aria-haspopup="dialog"
        onClick={() => setPicking(true)}
      >
        Ещё
        <ChevronDownGlyph size="tiny" />
      </button>
      {picking && <Picker {...choice} onClose={() => setPicking(false)} />}
    </div>
  );
}
