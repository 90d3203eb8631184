import { dialog, Menu, type MenuItemConstructorOptions } from "electron";
import { ROOM_MODE_QUESTION } from "../../shared/rooms/roomBridge.ts";
import { messageOf } from "../../shared/untrusted.ts";
import { APP_NAME } from "../appIdentity.ts";
import type { HostState } from "../hostState.ts";
import { enterRoomMode } from "../rooms/roomMode.ts";
import { checkForUpdatesAndTell } from "../updates/updateCheck.ts";
import { showMainWindow } from "../windows/showMainWindow.ts";

export const SEPARATOR: MenuItemConstructorOptions = { type: "separator" };

export function createAppMenu(host: HostState): void {
  const template = appMenuTemplate(host);
  if (!host.profile.roomModeActive) template.push(roomMenu(host));
  Menu.setApplicationMenu(Menu.buildFromTemplate(template));
}

export function appMenuTemplate(host: HostState): MenuItemConstructorOptions[] {
  const hideEntries: MenuItemConstructorOptions[] = [
    SEPARATOR,
    { role: "hide", label: `Скрыть ${APP_NAME}`, accelerator: "Command+H" },
  ];
  return [
    {
      label: APP_NAME,
      submenu: [
        { role: "about", label: `О ${APP_NAME}` },
        SEPARATOR,
        { label: "Показать Велмо", accelerator: "CommandOrControl+Shift+I", click: () => showMainWindow(host) },
        updateCheckEntry(host),
        ...(host.platform === "darwin" ? hideEntries : []),
        SEPARATOR,
        { role: "quit", label: "Завершить Велмо" },
      ],
    },
    {
      label: "Правка",
      submenu: [
        { role: "undo", label: "Отменить" },
        { role: "redo", label: "Повторить" },
        SEPARATOR,
        { role: "cut", label: "Вырезать" },
        { role: "copy", label: "Копировать" },
        { role: "paste", label: "Вставить" },
        { role: "selectAll", label: "Выделить все" },
      ],
    },
    {
      label: "Вид",
      submenu: [
        { role: "reload", label: "Перезагрузить" },
        { role: "forceReload", label: "Перезагрузить полностью" },
        {
          role: "toggleDevTools",
          label: "Инструменты разработчика",
          // Elsewhere than on macOS, the role's own shortcut is that of "Показать Велмо".
          accelerator: host.platform === "darwin" ? "Alt+Command+I" : "F12",
        },
        SEPARATOR,
        { role: "resetZoom", label: "Сбросить масштаб" },
        { role: "zoomIn", label: "Увеличить масштаб" },
        { role: "zoomOut", label: "Уменьшить масштаб" },
        // The roles' own shortcuts want Shift for the plus, and don't know the number pad.
        { role: "zoomIn", accelerator: "CommandOrControl+=", visible: false },
        { role: "zoomIn", accelerator: "CommandOrControl+numadd", visible: false },
        { role: "zoomOut", accelerator: "CommandOrControl+numsub", visible: false },
        SEPARATOR,
        { role: "togglefullscreen", label: "Полноэкранный режим" },
      ],
    },
    {
      label: "Окно",
      submenu: [
        { role: "minimize", label: "Свернуть" },
        { role: "close", label: "Закрыть" },
      ],
    },
  ];
}

function roomMenu(host: HostState): MenuItemConstructorOptions {
  return {
    label: "Переговорная",
    submenu: [{ label: "Настроить этот ПК как переговорную", click: () => void becomeRoom(host) }],
  };
}

async function becomeRoom(host: HostState): Promise<void> {
  const { response } = await dialog.showMessageBox({
    type: "warning",
    message: ROOM_MODE_QUESTION.title,
    detail: ROOM_MODE_QUESTION.text,
    buttons: [ROOM_MODE_QUESTION.confirmLabel, "Отмена"],
    defaultId: 1,
    cancelId: 1,
  });
  if (response !== 0) return;
  try {
    await enterRoomMode(host);
  } catch (error) {
    host.log.warn("[desktop] room mode not entered", { error: messageOf(error) });
    const message = "Режим переговорной недоступен. Проверьте сервер и системное хранилище паролей.";
    await dialog.showMessageBox({ type: "info", message });
  }
}

export function updateCheckEntry(host: HostState): MenuItemConstructorOptions {
  return { label: "Проверить обновления", click: () => void checkForUpdatesAndTell(host) };
}
