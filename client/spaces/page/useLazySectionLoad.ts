import { useEffect, useState } from "react";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { useApp } from "../../runtime/context.ts";
import type { SpaceLoader } from "../spaceLoading.ts";

export interface SectionLoad {
  loaded: boolean;
  error: string;
  retry(): void;
}

/** Loads once for the life of the view, which is keyed by its space. Hiding the view aborts a load; showing it starts anew. */
export function useLazySectionLoad(
  load: SpaceLoader | undefined,
  spaceId: string,
  failureText = "Не удалось загрузить раздел",
): SectionLoad {
  const app = useApp();
  const [{ loaded, error }, setState] = useState({ loaded: !load, error: "" });
  const isDue = !loaded && !error;
  useEffect(() => {
    if (!isDue) return;
    const request = new AbortController();
    const settle = (state: Omit<SectionLoad, "retry">) => request.signal.aborted || setState(state);
    load?.(app, spaceId, request.signal).then(
      () => settle({ loaded: true, error: "" }),
      (failure: unknown) => settle({ loaded: false, error: describeFailure(failure, failureText) }),
    );
    return () => request.abort();
  }, [app, load, spaceId, failureText, isDue]);
  return { loaded, error, retry: () => setState({ loaded, error: "" }) };
}
