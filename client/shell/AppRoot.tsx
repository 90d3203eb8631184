/*
 * Mounts the main window around one runtime: it starts the runtime, provides it through context,
 * and puts the shell inside the session and moderation gates. The text size component sits outside
 * the failure boundary, so it stays mounted when the screens fail.
 */
import { useLayoutEffect } from "react";
import { useAppliedMessageTextSize } from "../core/messageText/textSize.ts";
import { AppContext, useSlice } from "../runtime/context.ts";
import type { AppRuntime } from "../runtime/runtime.ts";
import { ModerationGate } from "../session/safety/moderation/ModerationGate.tsx";
import { SessionGates } from "../session/SessionGates.tsx";
import { sessionState } from "../session/sessionState.ts";
import { FailureBoundary } from "../frame/layout/FailureBoundary.tsx";
import { Shell } from "./layout/Shell.tsx";

/** The main window. The runtime's effects run while it is mounted. */
export function AppRoot({ app }: { app: AppRuntime }) {
  // Given another runtime, React stops the old one before starting the new one.
  useLayoutEffect(() => {
    app.start();
    return () => app.stop();
  }, [app]);
  return (
    <AppContext value={app}>
      <MessageTextSize />
      <FailureBoundary>
        <SessionGates>
          <ModerationGate>
            <Shell />
          </ModerationGate>
        </SessionGates>
      </FailureBoundary>
    </AppContext>
  );
}

/**
 * A separate component, so a change of user re-renders this and not the whole tree.
 */
function MessageTextSize() {
  useAppliedMessageTextSize(useSlice(sessionState, (state) => state.session?.user.id ?? ""));
  return null;
}
