import { useMemo, type ReactNode } from "react";
import { useApp } from "../runtime/context.ts";
import { ComposerArea } from "./composerArea/ComposerArea.tsx";
import { mainThreadActions } from "./mainThreadActions.ts";
import { useMainHeading, useMainHistory, useMainReadState, useMainSubject } from "./mainThreadInputs.ts";
import {
  ThreadActionsContext,
  ThreadHeadingContext,
  ThreadHistoryContext,
  ThreadReadStateContext,
  ThreadSubjectContext,
} from "./threadInputs.ts";
import { ThreadPanel } from "./ThreadPanel.tsx";

/** The open conversation of the main window. */
export function MainThread() {
  return (
    <MainThreadProvider>
      <ThreadPanel composer={ComposerArea} />
    </MainThreadProvider>
  );
}

function MainThreadProvider({ children }: { children: ReactNode }) {
  const app = useApp();
  const actions = useMemo(() => mainThreadActions(app), [app]);
  const subject = useMainSubject();
  const history = useMainHistory();
  const heading = useMainHeading(subject, history);
  const readState = useMainReadState(subject);
  return (
    <ThreadActionsContext value={actions}>
      <ThreadSubjectContext value={subject}>
        <ThreadHeadingContext value={heading}>
          <ThreadHistoryContext value={history}>
            <ThreadReadStateContext value={readState}>{children}</ThreadReadStateContext>
          </ThreadHistoryContext>
        </ThreadHeadingContext>
      </ThreadSubjectContext>
    </ThreadActionsContext>
  );
}
