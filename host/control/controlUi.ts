import { BrowserWindow, dialog, globalShortcut, ipcMain, type MessageBoxOptions } from "electron";
import { join } from "node:path";
import type { RemoteControlSession } from "../../shared/remoteControl/session.ts";
import { HOST_PROGRAM_FILES } from "../../shared/desktop/hostFiles.ts";
import { asText } from "../../shared/untrusted.ts";
import type { HostState } from "../hostState.ts";
import { ISOLATED_PAGE } from "../windows/webPreferences.ts";
import { isAlive, isOutOfSight } from "../windows/windowState.ts";
import { BAR_STOP_CHANNEL, createControlBarHtml } from "./bar/controlBarPage.ts";

/** Through which the user of a controlled computer stays in charge of it. */
export interface ControlUi {
  /** The question goes away with the signal. */
  confirm(session: RemoteControlSession, signal: AbortSignal): Promise<boolean>;
  /** False if the system refuses the shortcut. */
  registerStop(handler: () => void): boolean;
  unregisterStop(): void;
  /** One bar at most. Null takes it away. */
  indicator(session: RemoteControlSession | null, handler?: () => void): void;
  noticePermission(): void;
}

const SHORTCUT = "CommandOrControl+Alt+Escape";
const TITLE = "Удалённое управление";
const MAX_NAME_LENGTH = 80;
const BAR_SIZE = { width: 520, height: 104 };

export function createControlUi(host: HostState, helperPath: string): ControlUi {
  let bar: BrowserWindow | null = null;
  let stop = () => {};

  ipcMain.on(BAR_STOP_CHANNEL, ({ sender, senderFrame }) => {
    if (isAlive(bar) && sender === bar.webContents && senderFrame === sender.mainFrame) stop();
  });

  return {
    async confirm(session, signal) {
      const { response } = await ask(host, {
        type: "question",
        title: TITLE,
        message: `${controllerName(session) || "Участник звонка"} просит разрешения управлять компьютером`,
        detail:
          "Участник получит доступ к мыши и клавиатуре всего компьютера во время демонстрации экрана. " +
          "Остановить управление можно кнопкой на экране или сочетанием Ctrl/⌘ + Alt + Escape.",
        buttons: ["Отмена", "Разрешить"],
        defaultId: 0,
        cancelId: 0,
        noLink: true,
        signal,
      });
      return response === 1;
    },

    registerStop: (handler) => globalShortcut.register(SHORTCUT, handler),
    unregisterStop: () => globalShortcut.unregister(SHORTCUT),

    indicator(session, handler = () => {}) {
      const former = bar;
      // Forgotten first: only the user's own closing counts as a stop.
      bar = null;
      if (isAlive(former)) former.destroy();
      if (!session) return;
      stop = handler;
      const opened = openBar(host, controllerName(session) || "Участник звонка");
      opened.on("closed", () => {
        if (bar === opened) handler();
      });
      bar = opened;
    },

    noticePermission() {
      void ask(host, {
        type: "info",
        title: "Разрешение macOS",
        message: "Разрешите управление компьютером в настройках macOS",
        detail:
          "Откройте Конфиденциальность и безопасность → Универсальный доступ и разрешите доступ для приложения Велмо " +
          `и помощника, выполняющего ввод:\n${helperPath}\nПосле изменения разрешения повторите запрос управления. ` +
          "Разрешение записи экрана выдаётся отдельно.",
      });
    },
  };
}

/** People choose their names themselves. None may push the question out of sight, or read like a question of its own. */
function controllerName({ controller_name }: RemoteControlSession): string {
  const name = asText(controller_name)
    .replaceAll(/[\p{C}\p{Z}]+/gu, " ")
    .trim();
  return [...name].slice(0, MAX_NAME_LENGTH).join("");
}

/** Whoever shows their screen has often put our window away, and a question attached to it would be away too. */
function ask({ mainWindow }: HostState, options: MessageBoxOptions) {
  const hasParent = isAlive(mainWindow) && !isOutOfSight(mainWindow);
  return hasParent ? dialog.showMessageBox(mainWindow, options) : dialog.showMessageBox(options);
}

function openBar(host: HostState, controllerName: string): BrowserWindow {
  const window = new BrowserWindow({
    ...BAR_SIZE,
    resizable: false,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    alwaysOnTop: true,
    skipTaskbar: true,
    autoHideMenuBar: true,
    title: TITLE,
    webPreferences: { ...ISOLATED_PAGE, preload: join(host.appDir, HOST_PROGRAM_FILES.controlBarPreload) },
  });
  window.webContents.on("will-navigate", (event) => event.preventDefault());
  window.webContents.setWindowOpenHandler(() => ({ action: "deny" }));
  // Without the bar the user would not see that somebody is at their computer.
  const giveUp = () => isAlive(window) && window.destroy();
  window.webContents.on("render-process-gone", giveUp);
  window
    .loadURL(`data:text/html;charset=utf-8,${encodeURIComponent(createControlBarHtml(controllerName))}`)
    .catch(giveUp);
  return window;
}
