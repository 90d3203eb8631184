import { desktopBridge } from "../../../core/desktop/bridge.ts";
import { route } from "../../../core/endpoints/wire.ts";
import { recoveryGuard, subscribeSessionRecovery } from "../../../core/recovery/sessionRecovery.ts";
import { getApiBaseUrl } from "../../../core/requests/apiBaseUrl.ts";
import { mediaTypeOf } from "../../../core/requests/appIndexPage.ts";
import { inTransferPlace } from "../../../core/requests/transferPlaces.ts";
import { readSessionForToken, watchSessionEnd } from "../../../session/record/sessionStore.ts";
import { downloadBlob } from "../../downloads/downloads.ts";

export const officeOriginalMaxBytes = 50 * 1024 * 1024;
const ORIGINAL_TYPE = "application/octet-stream";

/** Saves the uploaded file itself, whole or not at all. When the login ends meanwhile, it fails with an `AbortError`. */
export async function downloadOfficeOriginal(
  accessToken: string,
  attachmentId: string,
  filename: string,
  warned: boolean,
  expectedBytes: number,
): Promise<void> {
  const assertNoRecovery = recoveryGuard();
  const controller = new AbortController();
  const { signal } = controller;
  const cancel = () => controller.abort();
  const watchers = [watchSessionEnd(accessToken, cancel), subscribeSessionRecovery(cancel)];

  function currentToken(): string {
    assertNoRecovery();
    signal.throwIfAborted();
    const session = readSessionForToken(accessToken);
    if (!session) throw new DOMException("Download login ended", "AbortError");
    return session.accessToken;
  }

  try {
    const file = await inTransferPlace(
      async () => readOriginal(await requestOriginal(currentToken(), attachmentId, warned, signal), signal),
      signal,
    );
    if (file.size === 0 || (expectedBytes && file.size !== expectedBytes))
      throw new Error("Incomplete original document");
    const bridge = desktopBridge();
    if (!bridge?.saveOfficeOriginal || !bridge.cancelOfficeSave) {
      currentToken();
      return downloadBlob(file, filename);
    }
    const bytes = new Uint8Array(await file.arrayBuffer());
    const id = crypto.randomUUID();
    const cancelSave = () => bridge.cancelOfficeSave(id);
    const saving = bridge.saveOfficeOriginal({ id, token: currentToken(), filename, bytes });
    signal.addEventListener("abort", cancelSave);
    await saving.finally(() => signal.removeEventListener("abort", cancelSave));
  } finally {
    for (const stop of watchers) stop();
    cancel();
  }
}

function requestOriginal(token: string, attachmentId: string, warned: boolean, signal: AbortSignal): Promise<Response> {
  const address = getApiBaseUrl() + route`/v1/attachments/${attachmentId}`;
  const headers = { Authorization: `Bearer ${token}` };
  if (!warned) return fetch(address, { headers, signal });
  return fetch(`${address}/preview/original-download`, {
    method: "POST",
    headers: { ...headers, "Content-Type": "application/json" },
    body: JSON.stringify({ warning_acknowledged: true }),
    signal,
  });
}

async function readOriginal(response: Response, signal: AbortSignal): Promise<Blob> {
  if (response.status !== 200) throw new Error(`Original document download failed (${response.status})`);
  if (mediaTypeOf(response) !== ORIGINAL_TYPE || !response.body)
    throw new Error("Unexpected original document response");
  const reader = response.body.getReader();
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let total = 0;
  for (;;) {
    const { done, value } = await reader.read();
    signal.throwIfAborted();
    if (done) return new Blob(chunks, { type: ORIGINAL_TYPE });
    total += value.length;
    if (total > officeOriginalMaxBytes) throw new Error("Original document exceeds the client limit");
    chunks.push(value);
  }
}
