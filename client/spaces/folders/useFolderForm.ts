import { useState } from "react";
import {
  handleSpaceFolderDeleted,
  handleSpaceFolderSaved,
} from "../../conversations/spaceFolders/spaceFolderHandlers.ts";
import { apiCreateSpaceFolder, apiDeleteSpaceFolder, apiUpdateSpaceFolder } from "../../core/endpoints/spaceFolders.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { retryTransientRequest } from "../../core/requests/retryTransientRequest.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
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

/** Filled once from `entry`, so that a colleague's save wipes nothing. Without an entry it makes a new folder. */
export function useFolderForm(spaceId: string, entry: SpaceFolder | undefined, failureText: string) {
  const app = useApp();
  const request = useFormRequest(failureText);
  const [values, setValues] = useState<FolderValues>({
    title: entry?.folder.title ?? "",
    visibility: entry?.folder.visibility ?? "all_space_members",
    memberIds: entry?.member_ids ?? [],
  });
  // Until the server has said yes or no, the folder may exist: only the very same request may be sent again.
  const [pendingRequestId, setPendingRequestId] = useState("");

  async function send(token: string): Promise<SpaceFolder> {
    const { title, visibility, memberIds } = values;
    const body = {
      title: title.trim(),
      visibility,
      member_ids: visibility === "strict_members" ? memberIds : undefined,
    };
    if (entry) return apiUpdateSpaceFolder(token, spaceId, entry.folder.id, body);
    const client_request_id = pendingRequestId || newClientRequestId();
    setPendingRequestId(client_request_id);
    try {
      return await retryTransientRequest(() => apiCreateSpaceFolder(token, spaceId, { ...body, client_request_id }));
    } catch (error) {
      if (hasErrorStatus(error, 400, 401, 403, 404, 409, 422)) setPendingRequestId("");
      throw error;
    }
  }

  async function save(onSaved: () => void): Promise<void> {
    const login = currentLogin(app);
    if (!login || !values.title.trim()) return;
    await request.run(async () => {
      const saved = await send(login.accessToken);
      if (!login.isCurrent()) return;
      handleSpaceFolderSaved(app, saved, !entry);
      onSaved();
    });
  }

  return {
    values,
    saving: request.saving,
    error: request.error,
    isUnconfirmed: pendingRequestId !== "" && !request.saving,
    isLocked: pendingRequestId !== "" || request.saving,
    change: (change: Partial<FolderValues>) => setValues({ ...values, ...change }),
    save,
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
