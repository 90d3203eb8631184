import {
  BellGlyph,
  DevicesGlyph,
  InfoCircleGlyph,
  LinkGlyph,
  PaletteGlyph,
  ShieldGlyph,
  VideoCameraGlyph,
} from "../../look/icons/glyphs.ts";

export const settingsPageTitles = {
  overview: "Мой профиль",
  edit: "Редактировать профиль",
  notifications: "Уведомления",
  appearance: "Оформление",
  devices: "Устройства",
  account: "Аккаунт и безопасность",
  connections: "Подключённые аккаунты",
  video: "Звонки и видео",
  about: "О Велмо",
} as const;

export type SettingsPage = keyof typeof settingsPageTitles;

export const settingsNavItems = [
  { page: "notifications", icon: BellGlyph },
  { page: "appearance", icon: PaletteGlyph },
  { page: "devices", icon: DevicesGlyph },
  { page: "account", icon: ShieldGlyph },
  { page: "connections", icon: LinkGlyph },
  { page: "video", icon: VideoCameraGlyph },
  { page: "about", icon: InfoCircleGlyph },
] as const;
