import { readChannelLinks, serializeChannelLinks, type ChannelLink } from "./channelLinkRules.ts";
import { ANY_ORIGIN, joinListInput, splitListInput, validateAllowedOrigins } from "./originRules.ts";

/** The settings of a web chat as they are edited. Lists and numbers are texts, as typed. */
export interface WebChatForm {
  readonly callsEnabled: boolean;
  readonly uploadsEnabled: boolean;
  readonly allowedOrigins: string;
  readonly uploadMaxMb: string;
  readonly uploadMimes: string;
  readonly launcher: string;
  readonly theme: string;
  readonly welcomeText: string;
  readonly displayTitle: string;
  /** Given by the server after an upload, never typed. */
  readonly avatarUrl: string;
  readonly identityMode: string;
  readonly identityAudience: string;
  readonly identityIssuer: string;
  readonly identityMaxAge: string;
  readonly identityFields: string;
  readonly contextFields: string;
  /** A text only while what is stored does not read as links. */
  readonly channelLinks: readonly ChannelLink[] | string;
}

type StoredConfig = Readonly<Partial<Record<string, string>>>;

const WELCOME_TEXT = "Здравствуйте! Чем помочь?";
const CONTEXT_FIELDS = "page,path,title,referrer,locale,utm_source,utm_medium,utm_campaign,utm_term,utm_content";
const LONGEST_TITLE = 80;
const LONGEST_ISSUER = 255;
const LONGEST_LOGO_URL = 2048;
const MOST_MB = 10;
const OLDEST_TOKEN_SECONDS = 86_400;
/** Visitors' files of these types could run as pages or scripts. */
const FORBIDDEN_MIMES = [
  "image/svg+xml",
  "text/html",
  "application/xhtml+xml",
  "application/javascript",
  "text/javascript",
];

export const NEW_WEB_CHAT: WebChatForm = { ...readWebChatConfig({}), callsEnabled: true };

export function readWebChatConfig(config: StoredConfig): WebChatForm {
  return {
    callsEnabled: config.calls_enabled === "true",
    uploadsEnabled: config.uploads_enabled !== "false",
    allowedOrigins: config.allowed_origins || ANY_ORIGIN,
    uploadMaxMb: config.upload_max_mb || String(MOST_MB),
    uploadMimes: config.upload_allowed_mimes ?? "",
    launcher: config.launcher || "default",
    theme: config.theme || "classic",
    welcomeText: config.welcome_text || WELCOME_TEXT,
    displayTitle: config.display_title ?? "",
    avatarUrl: config.avatar_url ?? "",
    identityMode: config.identity_mode || "anonymous_or_signed",
    identityAudience: config.identity_audience ?? "",
    identityIssuer: config.identity_issuer ?? "",
    identityMaxAge: config.identity_max_age_seconds ?? "",
    identityFields: config.identity_metadata_allowlist ?? "",
    // An empty list was chosen: the widget passes nothing on.
    contextFields: config.context_metadata_allowlist ?? CONTEXT_FIELDS,
    channelLinks: readChannelLinks(config.channel_links ?? ""),
  };
}

/** Throws the first thing that the user has to mend. */
export function buildWebchatBridgeConfig(form: WebChatForm): Record<string, string> {
  const { origins, isAcceptable, messages } = validateAllowedOrigins(form.allowedOrigins);
  if (!isAcceptable) throw new Error(messages[0] ?? "Проверьте разрешенные origins для webchat");
  const channelLinks = serializeChannelLinks(form.channelLinks);
  const uploadMaxMb = parseUploadMaxMb(form.uploadMaxMb);
  const mimes = validateUploadMimeList(form.uploadMimes);
  const avatarUrl = validateWebchatLogoUrl(form.avatarUrl);
  const maxAge = parseJwtMaxAgeSeconds(form.identityMaxAge);
  return {
    calls_enabled: String(form.callsEnabled),
    uploads_enabled: String(form.uploadsEnabled),
    allowed_origins: origins.join(","),
    upload_max_mb: uploadMaxMb,
    launcher: form.launcher,
    placement: "right",
    theme: form.theme,
    welcome_text: form.welcomeText.trim() || WELCOME_TEXT,
    identity_mode: form.identityMode,
    context_metadata_allowlist: joinListInput(form.contextFields),
    ...withoutEmpty({
      display_title: firstCharacters(form.displayTitle, LONGEST_TITLE),
      avatar_url: avatarUrl,
      identity_audience: form.identityAudience.trim(),
      identity_issuer: firstCharacters(form.identityIssuer, LONGEST_ISSUER),
      identity_max_age_seconds: maxAge,
      identity_metadata_allowlist: joinListInput(form.identityFields),
      upload_allowed_mimes: mimes.join(","),
      channel_links: channelLinks,
    }),
  };
}

/** For the limits of files, which count for nothing while there are none, and still have to be sound. */
export function isSoundLimit(name: "uploadMaxMb" | "uploadMimes", text: string): boolean {
  try {
    if (name === "uploadMaxMb") parseUploadMaxMb(text);
    else validateUploadMimeList(text);
    return true;
  } catch {
    return false;
  }
}

function parseUploadMaxMb(text: string): string {
  const megabytes = Number.parseInt(text.trim(), 10);
  if (megabytes >= 1 && megabytes <= MOST_MB) return String(megabytes);
  throw new Error("Максимальный размер файла должен быть от 1 до 10 МБ");
}

function validateUploadMimeList(text: string): string[] {
  const types = splitListInput(text).map((item) => {
    const type = item.toLowerCase();
    if (!/^[a-z\d.+-]+\/([a-z\d.+-]+|\*)$/.test(type)) throw new Error(`Некорректный MIME-тип: ${item}`);
    if (FORBIDDEN_MIMES.includes(type)) throw new Error(`MIME-тип ${item} запрещен для гостевых загрузок`);
    return type;
  });
  return [...new Set(types)];
}

function validateWebchatLogoUrl(text: string): string {
  const address = text.trim();
  if (address.length > LONGEST_LOGO_URL) throw new Error("Ссылка на логотип слишком длинная");
  if (!address || address.startsWith("/webchat/v1/bridges/")) return address;
  const url = URL.parse(address);
  if (!url) throw new Error("Укажите корректную ссылку на картинку webchat");
  if (!/^https?:$/.test(url.protocol)) throw new Error("Логотип должен быть ссылкой http или https");
  return url.href;
}

function parseJwtMaxAgeSeconds(text: string): string {
  if (!text.trim()) return "";
  const seconds = Number.parseInt(text.trim(), 10);
  if (seconds >= 0 && seconds <= OLDEST_TOKEN_SECONDS) return String(seconds);
  throw new Error("Максимальный возраст JWT должен быть от 0 до 86400 секунд");
}

function firstCharacters(text: string, most: number): string {
  return [...text.trim()].slice(0, most).join("");
}

function withoutEmpty(fields: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== ""));
}
