import { useCallback, useEffect } from "react";
import type { AuthReply } from "../../../records/session.ts";
import { useApp } from "../../../runtime/context.ts";
import { createSsoLoginClient } from "../client/ssoClient.ts";
import { SsoLogin, type SsoLoginProps } from "./SsoLogin.tsx";
import { useSsoClient } from "./useSsoClient.ts";

interface SsoLoginEntryProps extends Pick<SsoLoginProps<AuthReply>, "disabled" | "entryVariant" | "onOpenChange"> {
  /** Null while it is not known whether this server has corporate sign-on. */
  onAvailabilityChange(available: boolean | null): void;
}

/** Corporate sign-on as the sign-in screen offers it. */
export function SsoLoginEntry({ onAvailabilityChange, ...login }: SsoLoginEntryProps) {
  const app = useApp();
  const { client, error } = useSsoClient(createSsoLoginClient);
  const signIn = useCallback((reply: AuthReply) => app.do.session.storeNewSession(reply, true), [app]);
  const available = client ? true : error ? false : null;

  useEffect(() => {
    onAvailabilityChange(available);
    return () => onAvailabilityChange(null);
  }, [available, onAvailabilityChange]);

  return client && <SsoLogin client={client} onComplete={signIn} standalone {...login} />;
}
