import { spaceFolderDialogs } from "../../conversations/spaceFolders/spaceFolders.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { AddToSpaceDialog } from "./AddToSpaceDialog.tsx";
import { SpaceFolderSettingsDialog } from "./SpaceFolderSettingsDialog.tsx";

export function SpaceFolderDialogs() {
  const app = useApp();
  const { folderSettingsTarget: target, addToSpaceConversationId } = useSlice(spaceFolderDialogs, (state) => state);
  const close = () => app.slice(spaceFolderDialogs).set(spaceFolderDialogs.initial());
  return target ? (
    <SpaceFolderSettingsDialog key={`${target.spaceId} ${target.folderId}`} {...target} onClose={close} />
  ) : (
    <AddToSpaceDialog entryId={addToSpaceConversationId} onClose={close} />
  );
}
