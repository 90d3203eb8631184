import "../../look/base.css";
import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { desktopBridge } from "../../core/desktop/bridge.ts";
import { collectDeepLinks } from "../../core/desktop/desktopState.ts";
import { withholdMediaMenu } from "../../core/media/mediaUrl.ts";
import { copyWithoutLook } from "../../core/messageSelection/documentHtml.ts";
import { heedSinglePresses } from "../../look/controls/heedSinglePresses.ts";
import { afterPaint } from "../../runtime/afterPaint.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { SessionRecoveryGate } from "../../session/corporate/recovery/SessionRecoveryGate.tsx";
import { AppRoot } from "../AppRoot.tsx";
import { features } from "../features.ts";
import { FailureBoundary } from "../../frame/layout/FailureBoundary.tsx";
import { lazyView } from "../../frame/layout/lazyView.tsx";
import { applyDocumentClasses, applyEmbedDocumentClasses, isEmbedMode, startEmbedMessaging } from "./embedMode.ts";
import { applyPageBackground } from "./pageBackground.ts";

/** Errors of the first render are worth reporting, but not worth an empty window. */
const CRASH_REPORTING_WAIT_MS = 1000;

const MiniCallPage = lazyView(
  async () => (await import("../../calls/screens/desktop/CompactCallWindowPage.tsx")).CompactCallWindowPage,
);
const PublicServicePage = lazyView(
  async () => (await import("../../business/guestPage/PublicServicePage.tsx")).PublicServicePage,
);
const VideoPlayerPage = lazyView(
  async () => (await import("../../calls/screens/videoPlayer/DesktopVideoPlayerPage.tsx")).DesktopVideoPlayerPage,
);
const RecordingPage = lazyView(
  async () => (await import("../../conferences/recordingPage/RecordingViewPage.tsx")).RecordingViewPage,
);
const MeetingRoomPage = lazyView(async () => (await import("../../rooms/app/RoomModeApp.tsx")).RoomModeApp);
const TabletPage = lazyView(
  async () => (await import("../../rooms/tablet/RoomControllerTabletApp.tsx")).RoomControllerTabletApp,
);

void bootstrapRenderer();

async function bootstrapRenderer(): Promise<void> {
  const root = document.getElementById("root");
  if (!root) throw new Error("The page has no root element");
  collectDeepLinks();
  await Promise.race([startCrashReporting(), new Promise((resolve) => setTimeout(resolve, CRASH_REPORTING_WAIT_MS))]);
  applyPageBackground();
  applyEmbedDocumentClasses(isEmbedMode(), root);
  applyDocumentClasses("publicService", isPublicServicePage(), root);
  applyDocumentClasses("desktopVideoPlayer", isDesktopVideoPlayerPage(), root);
  startEmbedMessaging();
  heedSinglePresses();
  addEventListener("copy", copyWithoutLook);
  addEventListener("contextmenu", withholdMediaMenu);
  createRoot(root).render(choosePage());
  await afterPaint();
  try {
    (await import("../../look/keyboard/helpKeyboard.ts")).helpKeyboard();
  } catch (error) {
    console.warn("[keyboard] no help", error);
  }
}

async function startCrashReporting(): Promise<void> {
  const bridge = desktopBridge();
  if (!bridge || bridge.room?.active) return;
  try {
    const { initializeDesktopCrashReporting } = await import("../crashReports/initializeDesktopCrashReporting.ts");
    await initializeDesktopCrashReporting();
  } catch (error) {
    console.warn("[crash-reports] not started", error);
  }
}

function isPublicServicePage(): boolean {
  return location.pathname.startsWith("/public/spaces/");
}

function isDesktopVideoPlayerPage(): boolean {
  return new URLSearchParams(location.search).get("desktopVideoPlayer") === "1";
}

/** Decided once: another page needs another load. */
function choosePage(): ReactNode {
  if (desktopBridge()?.room?.active) return <MeetingRoomPage />;
  if (location.pathname === "/room-controller") return <TabletPage />;
  if (isPublicServicePage()) return <PublicServicePage />;
  // The host's other windows load this page too. They must never become a second messenger with a socket of its own.
  if (new URLSearchParams(location.search).get("desktopMiniCall") === "1") return <MiniCallPage />;
  if (isDesktopVideoPlayerPage()) return <VideoPlayerPage />;
  if (location.pathname === "/lk-recording-view") return <RecordingPage />;
  return (
    <FailureBoundary>
      <SessionRecoveryGate>
        <AppRoot app={createAppRuntime(features)} />
      </SessionRecoveryGate>
    </FailureBoundary>
  );
}
