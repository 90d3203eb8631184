import { useEffect, useEffectEvent, useRef, useState } from "react";

/** While mounted, the browser's Back calls `onBack` and leaves the page where it is. */
export function useBackStep(name: string, onBack: () => void): void {
  const [entryId] = useState(() => `${name}-${Date.now()}-${Math.random()}`);
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  const stepBack = useEffectEvent(onBack);

  useEffect(() => {
    const isOnEntry = () => history.state?.dialogEntryId === entryId;
    const enter = () => history.pushState({ ...history.state, dialogEntryId: entryId }, "");
    function onPopState() {
      if (isOnEntry()) return;
      // The owner may decline or take its time; if it does go away, the clean-up takes this entry back.
      enter();
      stepBack();
    }
    clearTimeout(leaving.current);
    if (!isOnEntry()) enter();
    window.addEventListener("popstate", onPopState);
    return () => {
      window.removeEventListener("popstate", onPopState);
      leaving.current = setTimeout(() => isOnEntry() && history.back());
    };
  }, [entryId]);
}
