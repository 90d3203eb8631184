import { useMemo, type ReactNode } from "react";
import { useApp } from "../runtime/context.ts";
import { ComposerArea } from "./composerArea/ComposerArea.tsx";
import { mainThreadActions } from "./mainThreadActions.ts";
import { useMainHeading, useMainHistory, useMainReadState, useMainSubject } from "./mainThreadInputs.ts";
import { ThreadInputsProvider } from "./ThreadInputsProvider.tsx";
import type { ThreadHeading } from "./threadInputs.ts";
import { ThreadPanel } from "./ThreadPanel.tsx";

/** The open conversation of the main window. It is mounted in one place at a time, which may word its heading. */
export function MainThread({ heading }: { heading?: Partial<ThreadHeading> }) {
  return (
    <MainThreadProvider given={heading}>
      <ThreadPanel composer={ComposerArea} />
    </MainThreadProvider>
  );
}

function MainThreadProvider({ given, children }: { given?: Partial<ThreadHeading>; children: ReactNode }) {
  const app = useApp();
  const actions = useMemo(() => mainThreadActions(app), [app]);
  const subject = useMainSubject();
  const history = useMainHistory();
  const usual = useMainHeading(subject, history);
  const heading = useMemo(() => (given ? { ...usual, ...given } : usual), [usual, given]);
  const readState = useMainReadState(subject);
  return <ThreadInputsProvider {...{ subject, heading, history, readState, actions }}>{children}</ThreadInputsProvider>;
}
