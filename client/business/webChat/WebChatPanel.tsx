import { type ChangeEvent, type MouseEvent, type ReactNode } from "react";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { desktopOpenExternal, isDesktop } from "../../core/desktop/bridge.ts";
import { PICTURE_TYPES } from "../../core/media/heic.ts";
import { usePreview } from "../../core/media/usePreview.ts";
import { FormGroup, FormRow, InputRow, OptionsRow, SecretInput } from "../../look/administration/FormRow.tsx";
import { Switch } from "../../look/controls/Choice.tsx";
import { FileInput } from "../../look/controls/FileInput.tsx";
import { ChevronDownGlyph, UploadGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Chip, type ChipProps } from "../../look/status/Chip.tsx";
import { CopyButton } from "../contactCentre/CopyButton.tsx";
import { webchatEmbedSnippet, webchatLogoInitials, webchatLogoPreviewUrl, webchatTestPageUrl } from "./addresses.ts";
import { ChannelLinksEditor } from "./ChannelLinksEditor.tsx";
import { ANY_ORIGIN, isLocalDevelopmentHost, splitListInput, validateAllowedOrigins } from "./originRules.ts";
import { isSoundLimit, type WebChatForm } from "./webChatConfigRules.ts";
import "./WebChatPanel.css";

interface WebChatPanelProps {
  form: WebChatForm;
  /** Absent until the connection has been made. */
  bridgeId: string | undefined;
  bridgeTitle: string;
  spaceTitle: string;
  logo: { readonly pending: File | null; readonly uploading: boolean; pick(file: File): void };
  secret: string;
  disabled: boolean;
  edit(change: Partial<WebChatForm>): void;
  onSecret(secret: string): void;
}

type TextSetting = {
  [Name in keyof WebChatForm]: WebChatForm[Name] extends string ? Name : never;
}[keyof WebChatForm];

export function WebChatPanel(props: WebChatPanelProps) {
  const { form, bridgeId, bridgeTitle, disabled, edit } = props;
  const text = (name: TextSetting) => ({
    value: form[name],
    disabled,
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement>) =>
      edit({ [name]: target.value }),
  });
  const origins = validateAllowedOrigins(form.allowedOrigins, isLocalDevelopmentHost(location.hostname));
  const limit = (name: "uploadMaxMb" | "uploadMimes") => ({
    ...text(name),
    // A wrong one keeps the form from being saved, so it can be mended without files too.
    disabled: disabled || (!form.uploadsEnabled && isSoundLimit(name, form[name])),
  });

  return (
    <>
      <InputRow
        label="Заголовок"
        placeholder={bridgeTitle.trim() || "Название пространства"}
        {...text("displayTitle")}
      />
      <LogoRow {...props} />
      <FormRow label="Разрешенные origins (на каких сайтах размещается виджет)">
        {(control) => (
          <>
            <textarea
              {...control}
              rows={2}
              placeholder="https://example.ru, https://shop.example.ru"
              spellCheck={false}
              {...text("allowedOrigins")}
            />
            <ListChips
              label="Разрешенные origins"
              items={splitListInput(form.allowedOrigins)}
              none="не задано"
              variantOf={(item) =>
                origins.invalid.includes(item) ? "danger" : item === ANY_ORIGIN ? "warning" : undefined
              }
            />
          </>
        )}
      </FormRow>
      {origins.messages.length > 0 && (
        <Banner variant={origins.isAcceptable ? "warning" : "danger"}>{origins.messages.join(" ")}</Banner>
      )}
      <OptionsRow label="Тема" {...text("theme")}>
        <option value="classic">Классическая</option>
        <option value="minimal">Минималистичная</option>
        <option value="velmo">Велмо</option>
      </OptionsRow>
      <Switch
        label="Показывать кнопку раскрытия виджета"
        checked={form.launcher !== "hidden"}
        disabled={disabled}
        onChange={(isShown) => edit({ launcher: isShown ? "default" : "hidden" })}
      />
      <InputRow label="Приветствие" {...text("welcomeText")} />
      <div className="webChatAbilities" role="group" aria-label="Возможности webchat">
        <Switch
          label="Звонки"
          hint="Звонки, запись, расшифровка и протоколирование"
          checked={form.callsEnabled}
          disabled={disabled}
          onChange={(callsEnabled) => edit({ callsEnabled })}
        />
        <Switch
          label="Файлы"
          hint="Изображения и вложения"
          checked={form.uploadsEnabled}
          disabled={disabled}
          onChange={(uploadsEnabled) => edit({ uploadsEnabled })}
        />
      </div>
      <InputRow label="Максимум файла, МБ" type="number" min={1} max={10} {...limit("uploadMaxMb")} />
      <FormRow label="Разрешенные MIME-типы">
        {(control) => (
          <>
            <input {...control} placeholder="image/*,application/pdf" {...limit("uploadMimes")} />
            <ListChips
              label="Upload MIME allowlist"
              items={splitListInput(form.uploadMimes)}
              none="без доп. ограничений"
            />
          </>
        )}
      </FormRow>
      <p className="fieldHint">
        Глобальный лимит безопасности: до 4 файлов и не больше 10 МБ на файл. Настройки здесь могут только сузить эти
        ограничения.
      </p>
      <IdentitySettings {...props} text={text} />
      <ChannelLinksEditor
        links={form.channelLinks}
        disabled={disabled}
        onChange={(channelLinks) => edit({ channelLinks })}
      />
      <EmbedSnippet bridgeId={bridgeId} />
    </>
  );
}

function LogoRow({ form, bridgeTitle, spaceTitle, logo, disabled }: WebChatPanelProps) {
  const { pending, uploading, pick } = logo;
  const preview = usePreview(pending);
  const name = form.displayTitle.trim() || bridgeTitle.trim() || spaceTitle;

  return (
    <FormGroup label="Логотип">
      <div className="webChatLogo">
        {/* Two letters also for a name of one word, as the widget has them. */}
        <Avatar
          kind="space"
          title={[...webchatLogoInitials(name)].join(" ")}
          src={preview ?? webchatLogoPreviewUrl(form.avatarUrl)}
        />
        <label className="button" aria-disabled={disabled || uploading || undefined}>
          <UploadGlyph />
          {uploading ? "Загружаем..." : pending ? "Выбрано" : "Загрузить"}
          <FileInput label="Логотип" accept={PICTURE_TYPES} disabled={disabled || uploading} onFile={pick} />
        </label>
        <span className="fieldHint">
          {pending
            ? `${pending.name} · загрузится после сохранения`
            : form.avatarUrl || "PNG, JPG, WebP, HEIC или HEIF до 5 МБ"}
        </span>
      </div>
    </FormGroup>
  );
}

function IdentitySettings({
  form,
  bridgeId,
  secret,
  disabled,
  onSecret,
  text,
}: WebChatPanelProps & { text(name: TextSetting): object }) {
  return (
    <details className="webChatIdentity">
      <summary>
        Авторизация пользователя в чате
        <ChevronDownGlyph size="small" />
      </summary>
      <OptionsRow label="Идентификация" {...text("identityMode")}>
        <option value="anonymous_or_signed">анонимно или JWT</option>
        <option value="signed_required">только JWT</option>
      </OptionsRow>
      <InputRow label="JWT audience" placeholder="например, velmo-webchat" {...text("identityAudience")} />
      <FormRow label="Секрет подписи JWT">
        {(control) => (
          <SecretInput
            {...control}
            stored={Boolean(bridgeId)}
            placeholder={bridgeId ? "оставьте пустым, чтобы не менять" : "секрет сервера сайта"}
            value={secret}
            disabled={disabled}
            onChange={({ target }) => onSecret(target.value)}
          />
        )}
      </FormRow>
      <InputRow label="JWT issuer" placeholder="https://example.ru" {...text("identityIssuer")} />
      <InputRow
        label="Макс. возраст JWT, сек."
        type="number"
        min={0}
        max={86_400}
        placeholder="например, 300"
        {...text("identityMaxAge")}
      />
      <p className="fieldHint">
        JWT должен выпускаться сервером сайта. В браузер нельзя передавать секрет подписи; виджет получает только
        готовый токен через <code>window.VelmoWebchat.identify(jwt)</code>. Issuer и максимальный возраст защищают
        авторизованные зоны от переиспользования токенов между сайтами и слишком долгого replay.
        {form.identityMode === "signed_required" &&
          " В режиме «только JWT» чат не создаст гостевую сессию без действительного токена."}
      </p>
      <FormRow label="Разрешенные поля из JWT">
        {(control) => (
          <>
            <input {...control} placeholder="plan,customer_id" {...text("identityFields")} />
            <ListChips label="JWT metadata allowlist" items={splitListInput(form.identityFields)} />
          </>
        )}
      </FormRow>
      <FormRow label="Разрешенные поля из браузера">
        {(control) => (
          <>
            <input {...control} placeholder="page,path,title,utm_source" {...text("contextFields")} />
            <ListChips
              label="Browser context allowlist"
              items={splitListInput(form.contextFields)}
              none="контекст отключен"
            />
          </>
        )}
      </FormRow>
    </details>
  );
}

function EmbedSnippet({ bridgeId }: { bridgeId: string | undefined }) {
  if (!bridgeId) {
    return (
      <p className="fieldHint">Скрипт встраивания и ссылка на тестовую страницу появятся после создания подключения.</p>
    );
  }
  const testPage = webchatTestPageUrl(bridgeId);

  function openOutside(event: MouseEvent) {
    if (!isDesktop()) return;
    event.preventDefault();
    void desktopOpenExternal(testPage);
  }

  return (
    <FormGroup stacked label="Скрипт встраивания">
      <CopyButton label="Скопировать скрипт встраивания" value={webchatEmbedSnippet(bridgeId)} />
      <a className="textButton" href={testPage} target="_blank" rel="noreferrer" onClick={openOutside}>
        Открыть тестовую страницу
      </a>
    </FormGroup>
  );
}

interface ListChipsProps {
  label: string;
  items: readonly string[];
  /** Stands for an empty list. */
  none?: ReactNode;
  variantOf?(item: string): ChipProps["variant"];
}

/** How the server will read a list that is typed as one text. */
function ListChips({ label, items, none, variantOf }: ListChipsProps) {
  if (items.length === 0 && !none) return null;
  return (
    <span className="chipRow" role="group" aria-label={label}>
      {items.length === 0 && <Chip variant="warning">{none}</Chip>}
      {items.map((item, place) => (
        <Chip key={place} variant={variantOf?.(item)}>
          {item}
        </Chip>
      ))}
    </span>
  );
}
