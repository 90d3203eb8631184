import { useEffect, useState } from "react";
import { deletedFolderIds } from "../../conversations/spaceFolders/spaceFolderLoading.ts";
import { spaceFolders } from "../../conversations/spaceFolders/spaceFolders.ts";
import { apiListSpaceFolders } from "../../core/endpoints/startReads.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { retryTransientRequest } from "../../core/requests/retryTransientRequest.ts";
import type { SpaceFolder } from "../../records/folder.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentLogin } from "../../session/login.ts";

/** How many the latest reading has found that the user manages without seeing them. */
export const unseenFolders = defineSlice("unseenSpaceFolders", "account", () => ({ spaceId: "", count: 0 }));

/** Those that the user sees, then those that they only manage. Read again whenever the folders may have changed. */
export function useFolderEntries(spaceId: string) {
  const app = useApp();
  const revision = useSlice(spaceFolders, (state) => state.revision);
  const [entries, setEntries] = useState<SpaceFolder[] | null>(null);
  const [error, setError] = useState("");
  const [attempt, setAttempt] = useState(0);

  useEffect(() => {
    const token = currentLogin(app)?.accessToken ?? "";
    const shown = new AbortController();
    const read = (scope?: string) =>
      retryTransientRequest(
        (signal) => apiListSpaceFolders(token, spaceId, { scope, fresh: true, signal }),
        shown.signal,
      );
    Promise.all([read(), read("manageable")]).then(
      (lists) => {
        if (shown.signal.aborted) return;
        const all = lists.flatMap(({ folders }) => folders ?? []);
        const byId = new Map(all.map((entry) => [entry.folder.id, entry]));
        setEntries([...byId.values()]);
        app.slice(unseenFolders).set({ spaceId, count: byId.size - (lists[0].folders?.length ?? 0) });
        setError("");
      },
      (failure: unknown) =>
        shown.signal.aborted || setError(describeFailure(failure, "Не удалось загрузить папки пространства")),
    );
    return () => shown.abort();
  }, [app, spaceId, revision, attempt]);

  function retry() {
    setError("");
    setAttempt(attempt + 1);
  }

  return { entries: entries?.filter(({ folder }) => !app.resource(deletedFolderIds).has(folder.id)), error, retry };
}
