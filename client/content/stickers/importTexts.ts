/** The server tells nothing of an import until it ends, so the stage is guessed from the time. */
export function describeStickerImportProgress(elapsedMs: number): { label: string; elapsedLabel: string } {
  const ms = Number.isFinite(elapsedMs) ? Math.max(elapsedMs, 0) : 0;
  return { label: stageLabel(ms), elapsedLabel: durationLabel(Math.floor(ms / 1000)) };
}

function stageLabel(ms: number): string {
  if (ms < 1500) return "Подключаемся к Telegram…";
  return ms < 8000 ? "Загружаем и обрабатываем стикеры…" : "Импортируем большой стикерпак…";
}

function durationLabel(seconds: number): string {
  if (seconds === 0) return "Начинаем";
  return seconds < 60 ? `${seconds} с` : `${Math.floor(seconds / 60)} мин ${seconds % 60} с`;
}
