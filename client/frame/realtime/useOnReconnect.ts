import { useEffect, useEffectEvent, useRef } from "react";
import { useSlice } from "../../runtime/context.ts";
import { realtimeLink } from "./realtimeLink.ts";

/** For what a view could not read without a connection, or has missed meanwhile. */
export function useOnReconnect(catchUp: () => void): void {
  const isConnected = useSlice(realtimeLink, (link) => link.realtimeState === "connected");
  const wasConnected = useRef(isConnected);
  const onReconnect = useEffectEvent(catchUp);
  useEffect(() => {
    if (isConnected && !wasConnected.current) onReconnect();
    wasConnected.current = isConnected;
  }, [isConnected]);
}
