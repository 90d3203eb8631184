import { useMemo, type ReactNode } from "react";
import { useApp } from "../runtime/context.ts";
import { ComposerArea } from "./composerArea/ComposerArea.tsx";
import { mainThreadActions } from "./mainThreadActions.ts";
import { useMainHeading, useMainHistory, useMainReadState, useMainSubject } from "./mainThreadInputs.ts";
import { ThreadInputsProvider } from "./ThreadInputsProvider.tsx";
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
  return <ThreadInputsProvider {...{ subject, heading, history, readState, actions }}>{children}</ThreadInputsProvider>;
}
