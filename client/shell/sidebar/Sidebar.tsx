import { SidebarChatList } from "../../chats/list/SidebarChatList.tsx";
import { useSlice } from "../../runtime/context.ts";
import { UpdateButton } from "../desktop/UpdateButton.tsx";
import { lineFailure } from "../../frame/layout/FailureBoundary.tsx";
import { layout } from "../../frame/layout/layoutState.ts";
import { lazyView } from "../../frame/layout/lazyView.tsx";
import { SidebarSearch } from "../search/SidebarSearch.tsx";
import { SidebarHeader } from "./SidebarHeader.tsx";
import "./Sidebar.css";

const PhoneChatFilters = lazyView(
  async () => (await import("./phone/PhoneChatFilters.tsx")).PhoneChatFilters,
  <div className="phoneChips" />,
  lineFailure,
);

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
