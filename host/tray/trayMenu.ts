import { app, Menu, type MenuItemConstructorOptions } from "electron";
import type { CallAction, CallPresence } from "../../shared/desktop/callPresence.ts";
import { dispatchCallAction, resumeCall } from "../calls/callActions.ts";
import { showMiniWindow } from "../calls/miniWindow.ts";
import type { HostState } from "../hostState.ts";
import { showMainWindow } from "../windows/showMainWindow.ts";
import { appMenuTemplate, SEPARATOR, updateCheckEntry } from "./appMenu.ts";

type CallEntry = [label: string, action: CallAction, turnOn?: boolean];

export function buildTrayMenu(host: HostState): Menu {
  const { unreadCount, hasActiveCall } = host.lastKnownTrayState;
  const presence = host.lastKnownCallPresence;
  return Menu.buildFromTemplate([
    { label: "Открыть Велмо", click: () => showMainWindow(host) },
    ...(unreadCount > 0 ? [{ label: `Непрочитанные сообщения: ${unreadCount}`, enabled: false }] : []),
    ...(hasActiveCall && presence?.sessionId ? callEntries(host, presence) : []),
    // On Windows the main window has no menu bar.
    ...(host.platform === "win32" ? [{ label: "Меню приложения", submenu: appMenuTemplate(host) }] : []),
    SEPARATOR,
    updateCheckEntry(host),
    { label: "Выйти", click: () => app.quit() },
  ]);
}

function callEntries(host: HostState, presence: CallPresence): MenuItemConstructorOptions[] {
  // In a menu a single "&" marks the next letter as a shortcut.
  const activeCallLabel = host.lastKnownTrayState.activeCallLabel.replaceAll("&", "&&");
  const entry = ([label, action, turnOn]: CallEntry) => ({
    label,
    click() {
      // The call of the moment of the click, not the one for which the menu was built.
      const { sessionId, sessionType } = host.lastKnownCallPresence ?? {};
      dispatchCallAction(host, { action, turnOn, sessionId, sessionType });
    },
  });
  return [
    { label: `Вернуться к звонку${activeCallLabel && `: ${activeCallLabel}`}`, click: () => resumeCall(host) },
    ...callControls(presence).map(entry),
    { label: "Открыть мини-окно звонка", click: () => showMiniWindow(host, { pin: true, hideMain: true }) },
    entry(["Завершить звонок", "hangup"]),
  ];
}

/** The entries that depend on the state of the call. */
export function callControls(presence: CallPresence | null): CallEntry[] {
  if (!presence?.sessionId) return [];
  if (presence.incoming) {
    return [
      ["Ответить с аудио", "answer-audio"],
      ["Ответить с видео", "answer-video"],
    ];
  }
  // A change that is under way counts as done, so that it can be taken back.
  const isMuted = presence.microphonePendingTargetMuted ?? presence.microphoneMuted;
  const isCameraOn = presence.cameraPendingTargetEnabled ?? presence.cameraEnabled;
  return [
    [isMuted ? "Включить микрофон" : "Выключить микрофон", "toggle-microphone", isMuted],
    [isCameraOn ? "Выключить камеру" : "Включить камеру", "toggle-camera", !isCameraOn],
    screenShareEntry(presence),
  ];
}

function screenShareEntry({ screenShareLifecycleState: state, screenSharing }: CallPresence): CallEntry {
  const action = "toggle-screen-share";
  if (state === "recovering_publication" || state === "recovering_capture")
    return ["Остановить восстановление показа", action, false];
  if (screenSharing) return ["Остановить показ экрана", action, false];
  const isResumable = state === "needs_user_action" || state === "failed";
  return [isResumable ? "Возобновить показ экрана" : "Показать экран", action, true];
}
