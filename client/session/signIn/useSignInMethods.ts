import { useEffect, useRef, useState } from "react";
import type { ServerRecord } from "../../../shared/desktop/bridge.ts";
import { parseServerDiscovery } from "../../core/discovery/serverDiscovery.ts";
import { apiGetServerDiscovery } from "../../core/endpoints/discovery.ts";
import { recordAllowsMethod } from "../../core/endpoints/signIn.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { LegacyLoginDiscoveryUnavailable } from "../../core/requests/appIndexPage.ts";

export interface SignInMethods {
  /** Grows with each retry. */
  revision: number;
  retry(): void;
  error: string;
  loading: boolean;
  /** The server lets people in through corporate sign-on only. */
  required: boolean;
  phoneAllowed: boolean;
  authenticatorAllowed: boolean;
}

interface Check {
  id: string;
  /** Null for an old server without a discovery document, which offers everything. */
  record: ServerRecord | null;
  error: string;
}

const CHECK_FAILED = "Не удалось проверить способы входа. Проверьте соединение и повторите попытку.";

/** Asks the server which ways to sign in it offers. A null `server` stands for the page's own. */
export function useSignInMethods(server: ServerRecord | null, enabled: boolean): SignInMethods {
  const [revision, setRevision] = useState(0);
  const [lastCheck, setLastCheck] = useState<Check | null>(null);
  const answeredOrigins = useRef(new Set<string>());
  const { origin = "", instanceId = "" } = server ?? {};
  const id = `${origin}/${instanceId}/${revision}`;

  useEffect(() => {
    if (!enabled) return;
    const answered = answeredOrigins.current;
    const stop = new AbortController();

    async function check(): Promise<Check> {
      try {
        const record = parseServerDiscovery(origin, await apiGetServerDiscovery(stop.signal));
        if (instanceId && record.instanceId !== instanceId) return { id, record: null, error: CHECK_FAILED };
        answered.add(origin);
        return { id, record, error: "" };
      } catch (error) {
        const hasNoDocument = hasErrorStatus(error, 404) || error instanceof LegacyLoginDiscoveryUnavailable;
        return { id, record: null, error: hasNoDocument && !origin && !answered.has(origin) ? "" : CHECK_FAILED };
      }
    }

    void check().then((result) => stop.signal.aborted || setLastCheck(result));
    return () => stop.abort();
  }, [enabled, id, origin, instanceId]);

  const check = enabled ? lastCheck?.id === id && lastCheck : { record: server, error: "" };
  const allows = (method: "phone_otp" | "authenticator") =>
    check !== false && !check.error && recordAllowsMethod(check.record, method);
  return {
    revision,
    retry: () => setRevision((count) => count + 1),
    error: check ? check.error : "",
    loading: !check,
    required: check !== false && check.record?.ssoPolicy === "required",
    phoneAllowed: allows("phone_otp"),
    authenticatorAllowed: allows("authenticator"),
  };
}
