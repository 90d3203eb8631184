import { dialog } from "electron";
import type { UpdaterState } from "../../shared/desktop/bridge.ts";
import type { HostState } from "../hostState.ts";
import { checkForUpdates, usableUpdateClient } from "./updater.ts";

/** For a menu: whoever asks there may have no window open, and most checks change nothing in one. */
export async function checkForUpdatesAndTell(host: HostState): Promise<void> {
  const state = await checkForUpdates(host, "manual");
  const message = usableUpdateClient(host)
    ? describeCheck(state, host.version)
    : "Эта сборка не обновляется сама. Новую версию установит администратор.";
  await dialog.showMessageBox({ type: "info", message });
}

function describeCheck({ status, version }: UpdaterState, ownVersion: string): string {
  switch (status) {
    case "idle":
      return `Установлена последняя версия: ${ownVersion}.`;
    case "error":
      return "Не удалось проверить обновления. Проверьте соединение и повторите.";
    case "downloaded":
      return `Обновление ${version} готово. Установите его кнопкой в окне Велмо.`;
    default:
      return `Загружаем обновление ${version}. Когда оно будет готово, в окне Велмо появится кнопка для установки.`;
  }
}
