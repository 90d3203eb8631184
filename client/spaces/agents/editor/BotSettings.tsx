import { apiRotateVirtualUserCredentials } from "../../../core/endpoints/agents.ts";
import { useFormRequest } from "../../../frame/forms/useFormRequest.ts";
import { CopyValue, FormRow, InputRow } from "../../../look/administration/FormRow.tsx";
import { Button } from "../../../look/controls/Button.tsx";
import { Switch } from "../../../look/controls/Choice.tsx";
import { Field, FieldError } from "../../../look/controls/Field.tsx";
import { KeyGlyph } from "../../../look/icons/glyphs.ts";
import { askToConfirm } from "../../../look/overlays/questions.tsx";
import type { VirtualUser } from "../../../records/agent.ts";
import { useApp } from "../../../runtime/context.ts";
import { currentLogin, loginSignal } from "../../../session/login.ts";
import { isValidBotName, type AgentFormProps } from "./agentForm.ts";

/** The token is held by the view that shows it, and nowhere else. */
export interface TelegramBotConnection {
  readonly bot: VirtualUser;
  readonly token: string;
}

interface BotSettingsProps extends AgentFormProps {
  agent: VirtualUser | undefined;
  userId: string;
  onToken(connection: TelegramBotConnection): void;
}

interface TokenReplacementProps {
  bot: VirtualUser;
  disabled: boolean;
  onToken(connection: TelegramBotConnection): void;
}

interface BotConnectionProps extends TelegramBotConnection {
  onDone(): void;
}

const NAME_RULE = "От 5 до 32 латинских букв, цифр и знаков _. Начинается с буквы и заканчивается на bot.";

function botApiHost(agent: VirtualUser): string {
  return agent.telegram?.api_host || location.origin;
}

export function BotSettings({ form, edit, locked, refusalAt, agent, userId, onToken }: BotSettingsProps) {
  const name = form.telegramUsername;
  const refusal = refusalAt("telegramUsername");

  return (
    <>
      {agent && <FormRow label="Адрес API">{({ id }) => <CopyValue id={id} value={botApiHost(agent)} />}</FormRow>}
      <InputRow
        label="Имя бота"
        hint={NAME_RULE}
        {...refusal}
        aria-invalid={Boolean(refusal.error) || (name !== "" && !isValidBotName(name)) || undefined}
        placeholder="example_bot"
        autoCapitalize="none"
        spellCheck={false}
        value={name}
        disabled={locked}
        onChange={(event) => edit({ telegramUsername: event.target.value })}
      />
      <Switch
        label="Только команды и ответы в группах"
        checked={form.telegramPrivacy}
        disabled={locked}
        onChange={(telegramPrivacy) => edit({ telegramPrivacy })}
      />
      {agent?.virtual_user.creator_user_id === userId && (
        <TokenReplacement bot={agent} disabled={locked} onToken={onToken} />
      )}
    </>
  );
}

export function BotConnection({ bot, token, onDone }: BotConnectionProps) {
  return (
    <section className="card formCard">
      <h3>Подключение Telegram bot</h3>
      <Field label="Адрес API">{({ id }) => <CopyValue id={id} value={botApiHost(bot)} />}</Field>
      <Field label="Токен · сохраните до закрытия">
        {({ id }) => <CopyValue id={id} once autoFocus value={token} />}
      </Field>
      <div className="buttonRow buttonRow-end">
        <Button variant="primary" onClick={() => onDone()}>
          Готово
        </Button>
      </div>
    </section>
  );
}

function TokenReplacement({ bot, disabled, onToken }: TokenReplacementProps) {
  const app = useApp();
  const rotation = useFormRequest("Не удалось заменить токен");

  async function rotateTelegramBotToken() {
    const isConfirmed = await askToConfirm({
      title: "Заменить токен?",
      text: "Текущий токен сразу перестанет работать.",
      confirmLabel: "Заменить",
      danger: true,
      signal: loginSignal(app),
    });
    const login = currentLogin(app);
    if (!isConfirmed || !login) return;
    await rotation.run(async () => {
      const { credential } = await apiRotateVirtualUserCredentials(login.accessToken, bot.virtual_user.user_id);
      if (!login.isCurrent()) return;
      if (!credential?.token) throw new Error("The answer holds no token");
      onToken({ bot, token: credential.token });
    });
  }

  return (
    <>
      <div className="buttonRow">
        <Button
          icon={KeyGlyph}
          busy={rotation.saving}
          disabled={disabled}
          onClick={() => void rotateTelegramBotToken()}
        >
          Заменить токен
        </Button>
      </div>
      {rotation.error && <FieldError>Не удалось заменить токен</FieldError>}
    </>
  );
}
