import { calls, isLiveCall } from "../../calls/state/callState.ts";
import { useShownSessionId } from "../../calls/state/shownSession.ts";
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
const CallsList = lazyView(async () => (await import("../../conferences/list/CallsList.tsx")).CallsList);

export function Sidebar({ isCovered }: { isCovered: boolean }) {
  const inCalls = useSlice(navigation, (place) => place.sidebarFilter === "calls");
  const isCalled = useSlice(calls, (state) => Object.values(state.callsById).some(isLiveCall));
  const hasCall = useShownSessionId() !== "" || isCalled;
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  return (
    <aside className="sidebar" aria-label="Чаты" inert={isCovered}>
      <SidebarHeader />
      {isPhone && !inCalls && <PhoneChatFilters />}
      <SidebarSearch underField={hasCall && <SidebarCalls />}>
        {inCalls ? <CallsList /> : <SidebarChatList />}
      </SidebarSearch>
      {!inCalls && <UpdateButton />}
    </aside>
  );
}
