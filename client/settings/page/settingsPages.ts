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

/** In the order of the profile's overview, which leads to them. */
export const SETTINGS_PAGES = [
  { id: "notifications", title: "Уведомления", icon: BellGlyph, Page: NotificationsPage },
  { id: "appearance", title: "Оформление", icon: PaletteGlyph, Page: AppearancePage },
  { id: "devices", title: "Устройства", icon: DevicesGlyph, Page: DevicesPage },
  { id: "account", title: "Аккаунт и безопасность", icon: ShieldGlyph, Page: AccountPage },
  { id: "connections", title: "Подключённые аккаунты", icon: LinkGlyph, Page: ConnectionsPage },
  { id: "video", title: "Звонки и видео", icon: VideoCameraGlyph, Page: VideoPage },
  { id: "about", title: "О Велмо", icon: InfoCircleGlyph, Page: AboutPage },
] as const;

export type SettingsPage = "overview" | "edit" | (typeof SETTINGS_PAGES)[number]["id"];
