import { createContext, use, useEffect, useMemo, type ReactNode } from "react";
import { useApp } from "../../runtime/context.ts";
import { createSharedContentLoader, type SharedContentLoader } from "./sharedContentLoader.ts";

const LoaderContext = createContext<SharedContentLoader | null>(null);

/** What a page has loaded of a chat's shared content lives as long as the page. The id is empty without a chat. */
export function SharedContentProvider({ conversationId, children }: { conversationId: string; children: ReactNode }) {
  const app = useApp();
  const loader = useMemo(() => createSharedContentLoader(app, conversationId), [app, conversationId]);
  useEffect(() => loader.start(), [loader]);
  return <LoaderContext value={loader}>{children}</LoaderContext>;
}

export function useSharedContent(): SharedContentLoader {
  const loader = use(LoaderContext);
  if (!loader) throw new Error("The view stands outside of a SharedContentProvider");
  return loader;
}
