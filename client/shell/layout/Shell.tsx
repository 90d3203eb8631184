import { useEffect, type CSSProperties, type ReactNode } from "react";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { classNames } from "../../look/classNames.ts";
import { useTypedAhead } from "../../look/keyboard/useTypedAhead.ts";
import { useApp, useSlice, useSliceShallow } from "../../runtime/context.ts";
import { workspaceBackgroundState } from "../../session/personalMedia/personalMediaState.ts";
import { CallLayer } from "../../calls/screens/CallLayer.tsx";
import { useIsCallShownFull, useIsWorkspaceExpanded } from "../../calls/state/shownSession.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { MainPanel } from "../mainPanel/MainPanel.tsx";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { PhoneSectionBar } from "../rail/PhoneSectionBar.tsx";
import { Rail } from "../rail/Rail.tsx";
import { Sidebar } from "../sidebar/Sidebar.tsx";
import { StatusBanners } from "../status/StatusBanners.tsx";
import { FailureBoundary } from "../../frame/layout/FailureBoundary.tsx";
import { layout } from "../../frame/layout/layoutState.ts";
import { SidebarHandle } from "./SidebarHandle.tsx";
import "./Shell.css";

const RAIL_WIDTH = { compact: "76px", expanded: "244px" };

/** What a signed-in user sees. A phone shows one pane at a time. */
export function Shell() {
  const app = useApp();
  const { features } = app;
  // The chat list is asked for before the shell's first paint, not after it.
  useEffect(() => app.hurryEffects(), [app]);
  const mode = useSlice(layout, (state) => state.layoutMode);
  const isInCall = useIsCallShownFull();
  const isExpanded = useIsWorkspaceExpanded();
  const hasOpenChat = useSlice(openConversation, (open) => open.activeConversationId !== "");
  // On a phone a call covers everything, then a page does, and what they have covered is there again afterwards.
  const pane = useSlice(navigation, ({ detailsPanel, phonePane }) => {
    if (isInCall) return "thread";
    if (detailsPanel) return "details";
    return hasOpenChat ? phonePane : "list";
  });
  const isPhone = mode === "phone";
  const showsList = !isPhone || pane === "list";
  return (
    <PageShell mobileShellLocked={isPhone}>
      <StatusBanners />
      <ChatTypedAhead />
      <Regions
        className={classNames(
          "alphaShell",
          `alphaShell-${mode}`,
          isPhone && `alphaShell-phone-${pane}`,
          isExpanded && "alphaShellJoinedConferenceWorkspace",
        )}
      >
        {!isPhone && <Rail />}
        {showsList && (
          <FailureBoundary>
            <Sidebar isCovered={isExpanded} />
          </FailureBoundary>
        )}
        {mode === "desktop" && <SidebarHandle isCovered={isExpanded} />}
        {isPhone && showsList ? <PhoneSectionBar /> : <MainPanel isCovered={isInCall} />}
        <CallLayer />
      </Regions>
      {features
        .flatMap((feature) => feature.dialogs ?? [])
        .map((Dialog, place) => (
          <FailureBoundary key={place} failure={() => null}>
            <Dialog />
          </FailureBoundary>
        ))}
    </PageShell>
  );
}

/** Apart from the shell, so that dragging the handle redraws no region. */
function Regions({ className, children }: { className: string; children: ReactNode }) {
  const widths = useSliceShallow(layout, ({ layoutMode, spacesNavExpanded, sidebarWidth }) => ({
    "--space-nav-width": layoutMode === "desktop" && spacesNavExpanded ? RAIL_WIDTH.expanded : RAIL_WIDTH.compact,
    "--chat-sidebar-width": `${sidebarWidth}px`,
  }));
  const backgroundUrl = useSlice(workspaceBackgroundState, (state) => state.url);
  const style = { ...widths, "--custom-workspace-background": backgroundUrl && `url("${backgroundUrl}")` };
  return (
    <div
      className={className}
      style={style as CSSProperties}
      data-custom-background={backgroundUrl ? "true" : undefined}
    >
      {children}
    </div>
  );
}

/** On a slow link, one writes to a colleague before the server has made the chat. */
function ChatTypedAhead() {
  useTypedAhead(
    ".composerField",
    useSlice(openConversation, (open) => open.awaitedOpening),
  );
  return null;
}

/** The frame of every screen. `mobileShellLocked` pins it to what the on-screen keyboard leaves visible. */
function PageShell({ mobileShellLocked, children }: { mobileShellLocked?: boolean; children: ReactNode }) {
  return (
    <div
      className={classNames("page", mobileShellLocked && "pageMobileShellLocked", isDesktop() && "pageDesktopShell")}
    >
      <div className={classNames("shell", isDesktop() && "shellDesktopShell")}>{children}</div>
    </div>
  );
}
