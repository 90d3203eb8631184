import { SidebarChatList } from "../../chats/list/SidebarChatList.tsx";
import { useSlice } from "../../runtime/context.ts";
import { UpdateButton } from "../desktop/UpdateButton.tsx";
import { layout } from "../../frame/layout/layoutState.ts";
import { SidebarSearch } from "../search/SidebarSearch.tsx";
import { PhoneChatFilters } from "./PhoneChatFilters.tsx";
import { SidebarHeader } from "./SidebarHeader.tsx";
import "./Sidebar.css";

export function Sidebar() {
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  return (
    <aside className="sidebar" aria-label="Чаты">
      <SidebarHeader />
      {isPhone && <PhoneChatFilters />}
      <SidebarSearch>
        <SidebarChatList />
      </SidebarSearch>
      <UpdateButton />
    </aside>
  );
}
