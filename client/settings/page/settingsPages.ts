import {
  BellGlyph,
  DevicesGlyph,
  InfoCircleGlyph,
  LinkGlyph,
  PaletteGlyph,
  ShieldGlyph,
  VideoCameraGlyph,
} from "../../look/icons/glyphs.ts";
import { AboutPage } from "../about/AboutPage.tsx";
import { AccountPage } from "../account/AccountPage.tsx";
import { AppearancePage } from "../appearance/AppearancePage.tsx";
import { ConnectionsPage } from "../connections/ConnectionsPage.tsx";
import { DevicesPage } from "../devices/DevicesPage.tsx";
import { NotificationsPage } from "../notifications/NotificationsPage.tsx";
import { VideoPage } from "../video/VideoPage.tsx";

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

/** In the order of the profile's overview, which leads to them. */
export const settingsNavItems = [
  { page: "notifications", icon: BellGlyph, Page: NotificationsPage },
  { page: "appearance", icon: PaletteGlyph, Page: AppearancePage },
  { page: "devices", icon: DevicesGlyph, Page: DevicesPage },
  { page: "account", icon: ShieldGlyph, Page: AccountPage },
  { page: "connections", icon: LinkGlyph, Page: ConnectionsPage },
  { page: "video", icon: VideoCameraGlyph, Page: VideoPage },
  { page: "about", icon: InfoCircleGlyph, Page: AboutPage },
] as const;
