import { useEffect, useState } from "react";
import type { ServerSelectionState } from "../../../shared/desktop/bridge.ts";
import { desktopBridge } from "../../core/desktop/bridge.ts";

export interface ServerList {
  /** Absent until it has loaded, and always in a browser. */
  servers?: ServerSelectionState;
  error: string;
  loading: boolean;
}

export function useServerList(): ServerList {
  const [list, setList] = useState<ServerList>(() => ({ error: "", loading: Boolean(desktopBridge()?.getServers) }));

  useEffect(() => {
    let wanted = true;
    const error = "Не удалось загрузить список серверов. Перезапустите приложение.";
    desktopBridge()
      ?.getServers?.()
      .then(
        (servers) => wanted && setList({ servers, error: "", loading: false }),
        () => wanted && setList({ error, loading: false }),
      );
    return () => void (wanted = false);
  }, []);

  return list;
}
