import { useCallback } from "react";
import { deletedFolderIds } from "../../conversations/spaceFolders/spaceFolderLoading.ts";
import { spaceFolders } from "../../conversations/spaceFolders/spaceFolders.ts";
import { apiListSpaceFolders } from "../../core/endpoints/spaceFolders.ts";
import { retryTransientRequest } from "../../core/requests/retryTransientRequest.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { useServerData } from "../../session/useServerData.ts";

/** How many the latest reading has found that the user manages without seeing them. */
export const unseenFolders = defineSlice("unseenSpaceFolders", "account", () => ({ spaceId: "", count: 0 }));

/** Those that the user sees, then those that they only manage. Read again whenever the folders may have changed. */
export function useFolderEntries(spaceId: string) {
  const app = useApp();
  const revision = useSlice(spaceFolders, (state) => state.revision);
  const read = useCallback(
    async (token: string, shown: AbortSignal) => {
      const list = (scope?: string) =>
        retryTransientRequest((signal) => apiListSpaceFolders(token, spaceId, { scope, fresh: true, signal }), shown);
      const [seen, manageable] = await Promise.all([list(), list("manageable")]);
      const all = [...(seen.folders ?? []), ...(manageable.folders ?? [])];
      const byId = new Map(all.map((entry) => [entry.folder.id, entry]));
      if (!shown.aborted) {
        app.slice(unseenFolders).set({ spaceId, count: byId.size - (seen.folders?.length ?? 0) });
      }
      return [...byId.values()];
    },
    [app, spaceId],
  );
  const { data, error, retry } = useServerData(read, "Не удалось загрузить папки пространства", revision);
  return { entries: data?.filter(({ folder }) => !app.resource(deletedFolderIds).has(folder.id)), error, retry };
}
