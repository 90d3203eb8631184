import { useLayoutEffect, useState, type ReactNode } from "react";
import { createStore, type StoreApi } from "zustand/vanilla";
import {
  ThreadActionsContext,
  ThreadHeadingContext,
  ThreadHistoryContext,
  ThreadReadStateContext,
  ThreadSubjectContext,
  type ThreadActions,
  type ThreadHeading,
  type ThreadHistory,
  type ThreadReadState,
  type ThreadSubject,
} from "./threadInputs.ts";

interface ThreadInputsProps {
  subject: ThreadSubject;
  heading: ThreadHeading;
  history: ThreadHistory;
  readState: ThreadReadState;
  actions: ThreadActions;
  children: ReactNode;
}

/** Groups that change in one render reach their readers together, before the browser paints. */
export function ThreadInputsProvider({ subject, heading, history, readState, actions, children }: ThreadInputsProps) {
  return (
    <ThreadActionsContext value={useStoreOf(actions)}>
      <ThreadSubjectContext value={useStoreOf(subject)}>
        <ThreadHeadingContext value={useStoreOf(heading)}>
          <ThreadHistoryContext value={useStoreOf(history)}>
            <ThreadReadStateContext value={useStoreOf(readState)}>{children}</ThreadReadStateContext>
          </ThreadHistoryContext>
        </ThreadHeadingContext>
      </ThreadSubjectContext>
    </ThreadActionsContext>
  );
}

function useStoreOf<Group>(group: Group): StoreApi<Group> {
  const [store] = useState(() => createStore(() => group));
  useLayoutEffect(() => store.setState(group, true), [store, group]);
  return store;
}
