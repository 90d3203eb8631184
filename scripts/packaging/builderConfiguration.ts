import type { Configuration } from "electron-builder";
import { join } from "node:path";
import { APP_LATIN_NAME, APP_NAME, APP_PROTOCOL, APP_USER_MODEL_ID } from "../../host/appIdentity.ts";
import manifest from "../../package.json" with { type: "json" };
import { ROOT } from "../buildClient.ts";

const RESOURCES = join(ROOT, "resources/host");
const ICON = join(RESOURCES, "app-icon.png");
const ENTITLEMENTS = join(RESOURCES, "entitlements.mac.plist");

/**
 * For a staged application folder. The tool itself reads signing keys and notarisation accounts from the environment.
 * `updatesUrl` is where the installers and their `latest*.yml` will be served.
 */
export function builderConfiguration(
  outDir: string,
  updatesUrl = "https://updates.velmo.example/desktop",
): Configuration {
  return {
    appId: APP_USER_MODEL_ID,
    productName: APP_NAME,
    electronVersion: manifest.devDependencies.electron,
    extraMetadata: {
      author: { name: "Velmo", email: "support@velmo.example" },
      homepage: "https://velmo.example",
      desktopName: "velmo.desktop",
    },
    directories: { output: outDir, buildResources: RESOURCES },
    artifactName: "Velmo-${version}-${os}-${arch}.${ext}",

    files: ["host/**", "renderer-dist/**", "!host/runtime-config.json", "!host/velmo-favicon.png", "!**/*.map"],
    // Host and client are bundled: there is nothing to install, rebuild or collect.
    beforeBuild: () => false,
    electronLanguages: ["ru", "en-US", "en"],
    // Nobody may use the signed program to run code of their own with its permissions and its keychain entry.
    electronFuses: {
      runAsNode: false,
      enableNodeOptionsEnvironmentVariable: false,
      enableNodeCliInspectArguments: false,
      enableCookieEncryption: true,
      enableEmbeddedAsarIntegrityValidation: true,
      onlyLoadAppFromAsar: true,
      // Setting the fuses breaks the program's signature, and without a signing key nothing else would renew it.
      resetAdHocDarwinSignature: true,
    },
    protocols: { name: APP_NAME, schemes: [APP_PROTOCOL] },
    publish: { provider: "generic", url: updatesUrl },

    win: { target: { target: "nsis", arch: ["x64", "arm64"] }, icon: ICON, executableName: APP_LATIN_NAME },
    // Installed for one user, so that a silent update needs no administrator.
    nsis: {
      oneClick: true,
      perMachine: false,
      installerLanguages: ["ru_RU"],
      language: "1049",
      shortcutName: APP_NAME,
    },

    mac: {
      // The updater takes the zip; people take the disk image.
      target: [
        { target: "dmg", arch: "universal" },
        { target: "zip", arch: "universal" },
      ],
      icon: ICON,
      category: "public.app-category.business",
      hardenedRuntime: true,
      entitlements: ENTITLEMENTS,
      entitlementsInherit: ENTITLEMENTS,
      extendInfo: {
        NSCameraUsageDescription: "Камера нужна для видеозвонков и конференций.",
        NSMicrophoneUsageDescription: "Микрофон нужен для звонков и голосовых сообщений.",
        NSLocalNetworkUsageDescription: "Доступ к локальной сети нужен для связи с сервером вашей организации.",
      },
    },

    linux: {
      target: ["AppImage", "deb"],
      icon: ICON,
      executableName: "velmo",
      syncDesktopName: true,
      category: "Network;InstantMessaging;Chat",
      synopsis: "Мессенджер с ИИ для команд",
    },
  };
}
