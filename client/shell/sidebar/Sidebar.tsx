import { calls, isLiveCall } from "../../calls/state/callState.ts";
import { SidebarChatList } from "../../chats/list/SidebarChatList.tsx";
import { useSlice } from "../../runtime/context.ts";
import { UpdateButton } from "../desktop/UpdateButton.tsx";
import { lineFailure } from "../../frame/layout/FailureBoundary.tsx";
import { layout } from "../../frame/layout/layoutState.ts";
import { lazyView } from "../../frame/layout/lazyView.tsx";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { SidebarSearch } from "../search/SidebarSearch.tsx";
import { SidebarHeader } from "./SidebarHeader.tsx";
import "./Sidebar.css";

const PhoneChatFilters = lazyView(
  async () => (await import("./phone/PhoneChatFilters.tsx")).PhoneChatFilters,
  <div className="phoneChips" />,
  lineFailure,
);

const SidebarCalls = lazyView(
  async () => (await import("../../calls/screens/sidebar/SidebarCalls.tsx")).SidebarCalls,
  null,
  lineFailure,
);
const CallsSection = lazyView(async () => (await import("../../calls/screens/sidebar/CallsSection.tsx")).CallsSection);

export function Sidebar() {
  const inCalls = useSlice(navigation, (place) => place.sidebarFilter === "calls");
  const hasCall = useSlice(calls, (state) => Object.values(state.callsById).some(isLiveCall));
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  return (
    <aside className="sidebar" aria-label="Чаты">
      <SidebarHeader />
      {isPhone && !inCalls && <PhoneChatFilters />}
      <SidebarSearch underField={hasCall && <SidebarCalls />}>
        {inCalls ? <CallsSection /> : <SidebarChatList />}
      </SidebarSearch>
      {!inCalls && <UpdateButton />}
    </aside>
  );
}
