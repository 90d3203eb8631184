import {
  handleSpaceFolderDeleted,
  handleSpaceFolderSaved,
} from "../../conversations/spaceFolders/spaceFolderHandlers.ts";
import { loadSpaceFolderList } from "../../conversations/spaceFolders/spaceFolderLoading.ts";
import { apiCreateSpaceFolder, apiDeleteSpaceFolder, apiUpdateSpaceFolder } from "../../core/endpoints/spaceFolders.ts";
import { apiListSpaceFolders } from "../../core/endpoints/startReads.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { retryTransientRequest } from "../../core/requests/retryTransientRequest.ts";
import { useFormRequest } from "../../core/requests/useFormRequest.ts";
import { savedMeanwhile } from "../../frame/forms/savedMeanwhileRules.ts";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";
import type { SpaceFolder, SpaceFolderVisibility } from "../../records/folder.ts";
import { useApp } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";

interface FolderValues {
  readonly title: string;
  readonly visibility: SpaceFolderVisibility;
  readonly memberIds: readonly string[];
}

export type FolderForm = ReturnType<typeof useFolderForm>;

interface TypedFolder extends FolderValues {
  /** Until the server has said yes or no, the folder may exist: only the very same request may be sent again. */
  readonly pendingRequestId: string;
}

function storedValues(entry?: SpaceFolder): FolderValues {
  return {
    title: entry?.folder.title ?? "",
    visibility: entry?.folder.visibility ?? "all_space_members",
    memberIds: entry?.member_ids ?? [],
  };
}

/** Without an entry it makes a new folder. */
export function useFolderForm(spaceId: string, entry: SpaceFolder | undefined, failureText: string) {
  const app = useApp();
  const stored = storedValues(entry);
  const draft = useOldTyped<TypedFolder>(`spaceFolder:${spaceId}:${entry?.folder.id ?? ""}`, stored);
  const request = useFormRequest(failureText, draft);
  const { typed, type, forget } = draft;
  const { pendingRequestId = "", ...touched } = typed;
  const values: FolderValues = { ...stored, ...touched };

  /** A save writes the whole folder. */
  async function readNews(token: string): Promise<Partial<FolderValues> | null> {
    if (!entry) return {};
    const { folders } = await apiListSpaceFolders(token, spaceId, { scope: "manageable", fresh: true });
    const held = folders?.find(({ folder }) => folder.id === entry.folder.id);
    return held ? savedMeanwhile(stored, touched, storedValues(held)) : {};
  }

  /** Null when the form has to show a colleague's save first. */
  async function send(token: string): Promise<SpaceFolder | null> {
    const news = await readNews(token);
    if (!news) return null;
    const { title, visibility, memberIds } = { ...values, ...news };
    const body = {
      title: title.trim(),
      visibility,
      member_ids: visibility === "strict_members" ? memberIds : undefined,
    };
    if (entry) return apiUpdateSpaceFolder(token, spaceId, entry.folder.id, body);
    const client_request_id = pendingRequestId || newClientRequestId();
    type({ pendingRequestId: client_request_id });
    try {
      return await retryTransientRequest(() => apiCreateSpaceFolder(token, spaceId, { ...body, client_request_id }));
    } catch (error) {
      if (hasErrorStatus(error, 400, 401, 403, 404, 409, 422)) type({ pendingRequestId: "" });
      throw error;
    }
  }

  async function save(onSaved: () => void): Promise<void> {
    const login = currentLogin(app);
    if (!login || !values.title.trim()) return;
    await request.run(async () => {
      const saved = await send(login.accessToken);
      if (!saved) return loadSpaceFolderList(app, spaceId, true);
      forget();
      if (!login.isCurrent()) return;
      handleSpaceFolderSaved(app, saved, !entry);
      onSaved();
    });
  }

  return {
    values,
    isTouched: Object.keys(touched).length > 0,
    saving: request.saving,
    error: request.error,
    isUnconfirmed: pendingRequestId !== "" && !request.saving,
    isLocked: pendingRequestId !== "" || request.saving,
    change: type,
    rival: draft.rival,
    save,
    forget,
  };
}

/** One that a colleague has deleted first is gone all the same. */
export async function deleteSpaceFolder(app: AppRuntime, { folder }: SpaceFolder): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  await apiDeleteSpaceFolder(login.accessToken, folder.space_id, folder.id).catch((error: unknown) => {
    if (!hasErrorStatus(error, 404)) throw error;
  });
  if (login.isCurrent()) handleSpaceFolderDeleted(app, folder.space_id, folder.id);
}
