import { spaceList } from "../../conversations/list/conversationList.ts";
import { Tabs } from "../../look/controls/Tabs.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { PHONE_FILTERS } from "../rail/sections.ts";

/** A phone has no rail: its filters and spaces stand in one row above the list. */
export function PhoneChatFilters() {
  const { selectSidebarFilter, selectSidebarScope } = useApp().do.navigation;
  const spaces = useSlice(spaceList, (list) => list.spaces);
  const chosen = useSlice(navigation, (place) => place.sidebarScope?.id ?? place.sidebarFilter);
  const options = [
    ...PHONE_FILTERS.map(({ filter, label }) => ({ value: filter, label })),
    ...spaces.map(({ id, title }) => ({ value: id, label: title })),
  ];

  function choose(value: string) {
    const section = PHONE_FILTERS.find(({ filter }) => filter === value);
    if (section) selectSidebarFilter(section.filter);
    else selectSidebarScope({ kind: "space", id: value });
  }

  return <Tabs className="phoneChips" label="Группы чатов" options={options} value={chosen} onChange={choose} />;
}
