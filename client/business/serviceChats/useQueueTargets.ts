import { useMemo } from "react";
import { serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { spaceFolders, type SpaceChatFolder } from "../../conversations/spaceFolders/spaceFolders.ts";
import { useSlice } from "../../runtime/context.ts";

/** The enabled queues of the space whose folders the user sees. Null while they are not known. */
export function useQueueTargets(spaceId: string | undefined): readonly SpaceChatFolder[] | null {
  const queues = useSlice(serviceQueues, (state) => state.queuesBySpace[spaceId ?? ""]);
  const folders = useSlice(spaceFolders, (state) => state.folders);
  return useMemo(() => {
    if (!queues) return null;
    const enabled = new Set(queues.filter((queue) => queue.enabled !== false).map((queue) => queue.space_folder_id));
    return folders.filter(({ id }) => enabled.has(id));
  }, [queues, folders]);
}
