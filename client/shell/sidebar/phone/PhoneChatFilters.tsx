import { useLayoutEffect, useRef, useState } from "react";
import { lazyMenu } from "../../../frame/layout/lazyMenu.tsx";
import { navigation } from "../../../frame/navigation/navigationState.ts";
import { Tabs } from "../../../look/controls/Tabs.tsx";
import { ChevronDownGlyph } from "../../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { SECTIONS } from "../../rail/sections.ts";
import { useDestinations } from "./useDestinations.ts";
import "./PhoneChatFilters.css";

const FILTERS = SECTIONS.flatMap(({ filter, chip }) => (chip ? { value: filter, label: chip } : []));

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
