import { asRecord } from "../../../shared/untrusted.ts";
import { type DrawingMark, readMarks } from "../../calls/drawing/markRules.ts";
import { getApiBaseUrl } from "../../core/requests/apiBaseUrl.ts";
import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";

const TIMEOUT_MS = 5000;
const POLL_MS = 1000;
const MOST_DOUBLINGS = 3;

/**
 * Reads the conference's drawing sheet until the signal fires, and tells its marks, or null while there is no sheet.
 * The recorder has no session: the server knows it by the token of its room.
 */
export async function followSheet(
  token: string,
  signal: AbortSignal,
  tell: (marks: readonly DrawingMark[] | null) => void,
): Promise<void> {
  let [tag, failures] = ["", 0];

  async function read(): Promise<void> {
    const response = await fetch(`${getApiBaseUrl()}/v1/conference-recording/whiteboard`, {
      headers: { Authorization: `Bearer ${token}`, ...(tag && { "If-None-Match": tag }) },
      credentials: "omit",
      cache: "no-store",
      signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]),
    });
    if ([401, 403, 404].includes(response.status)) {
      tag = "";
      tell(null);
    }
    if (response.status === 304) return;
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    const { sheet } = asRecord(await response.json());
    signal.throwIfAborted();
    tag = response.headers.get("ETag") ?? "";
    tell(sheet ? readMarks(asRecord(sheet).marks) : null);
  }

  while (!signal.aborted) {
    failures = await read().then(
      () => 0,
      () => failures + 1,
    );
    await abortableDelay(POLL_MS * 2 ** Math.min(failures, MOST_DOUBLINGS), signal).catch(() => undefined);
  }
}
