/** In the order in which they are offered. */
export const callProblemLabels = {
  cannot_connect: "Не удалось подключиться",
  cannot_hear: "Я не слышал собеседников",
  not_heard: "Собеседники не слышали меня",
  interrupted_audio: "Звук прерывался",
  delayed_audio: "Звук запаздывал",
  frozen_video: "Видео зависало",
} as const;

export const connectivityRouteLabels = {
  api: "Сервис звонков",
  stun: "Прямой сетевой маршрут",
  "turn-udp": "Ретранслятор UDP",
  "turn-tcp": "Ретранслятор TCP",
  "turn-tls": "Защищённый ретранслятор",
} as const;

export const connectivityOutcomeLabels = {
  reachable: "Доступен",
  failed: "Нет подтверждения доступности",
  unavailable: "Не настроен или не поддерживается",
} as const;
