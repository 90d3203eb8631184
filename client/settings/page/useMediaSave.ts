import type { AssetState } from "../../calls/engine/personalMedia/personalMediaState.ts";
import { useTellFailure } from "../../frame/forms/useTellFailure.ts";
import { useApp } from "../../runtime/context.ts";
import type { SliceKey } from "../../runtime/slice.ts";

/** For changes of a personal sound or picture: its page shows why one has failed, and whoever has left hears it. */
export function useMediaSave<State extends AssetState>(media: SliceKey<State>) {
  const app = useApp();
  const { tellFailure, dropFailure } = useTellFailure();
  return async (saving: Promise<boolean>) => {
    dropFailure();
    const isSaved = await saving;
    const { error } = app.slice(media).get();
    if (!isSaved && error) tellFailure(new Error(error), error);
    return isSaved;
  };
}
