import { buildSetting, DOWNLOADS_BASE_URL, DOWNLOADS_DESKTOP_ONLY } from "../../../core/config/buildSettings.ts";
import { readRuntimeConfig } from "../../../core/config/runtimeConfig.ts";

export interface DownloadLink {
  title: string;
  hint: string;
  href: string;
  device: "phone" | "computer";
}

/** Empty where the deployment has switched downloads off. What it names no address for is left out. */
export function resolveDownloadLinks(): DownloadLink[] {
  const { downloadsEnabled = true, downloadsBaseUrl = DOWNLOADS_BASE_URL } = readRuntimeConfig();
  if (!downloadsEnabled) return [];
  const file = (name: string) => downloadsBaseUrl && `${downloadsBaseUrl.replace(/\/+$/, "")}/${name}`;
  const links: DownloadLink[] = [
    { device: "phone", title: "Google Play", hint: "Скачать для Android", href: buildSetting("ANDROID_STORE_URL") },
    { device: "phone", title: "App Store", hint: "Скачать для iOS", href: buildSetting("IOS_STORE_URL") },
    {
      device: "phone",
      title: "APK для Android",
      hint: "Установите Велмо на телефон напрямую",
      href: file("velmo.apk"),
    },
    { device: "computer", title: "Windows", hint: "Десктоп-клиент для Windows", href: file("velmo.exe") },
    {
      device: "computer",
      title: "macOS Apple Silicon",
      hint: "Скачать для M1, M2, M3 и новее",
      href: file("velmo-arm64.dmg"),
    },
    {
      device: "computer",
      title: "macOS Intel",
      hint: "Скачать для Mac с процессором Intel",
      href: file("velmo-x86.dmg"),
    },
    { device: "computer", title: "Linux", hint: "Скачать AppImage для Linux", href: file("velmo.AppImage") },
  ];
  return links.filter(({ href, device }) => href && !(DOWNLOADS_DESKTOP_ONLY && device === "phone"));
}
