import { useTransition } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { CalendarGlyph, HelpGlyph, KeyGlyph } from "../../look/icons/glyphs.ts";
import { useApp } from "../../runtime/context.ts";
import { canSkipToolAuth, type ToolCard } from "./assistantRules.ts";
import { openToolAuthorization, skipToolAuthorization } from "./toolAuthorization.ts";

interface ToolCardProps {
  card: ToolCard;
  messageId: string;
}

export function ToolCardView({ card, messageId }: ToolCardProps) {
  const needsAuth = card.kind === "auth_required";
  return (
    <div className="toolCard" data-selection-ignore>
      <header>
        {needsAuth ? <KeyGlyph /> : <HelpGlyph />}
        <strong>{card.title || (needsAuth ? "Нужно подключение" : "Нужно уточнение")}</strong>
        {card.provider && <small>{card.provider}</small>}
      </header>
      {card.message && <p>{card.message}</p>}
      {needsAuth && <AuthActions card={card} messageId={messageId} />}
      {!needsAuth && card.options.length > 0 && (
        <ul>
          {card.options.map(({ calendar_title, account_label }, index) => (
            <li key={index}>
              <CalendarGlyph size="tiny" />
              <span>
                {calendar_title || "Календарь"}
                {account_label && <small> · {account_label}</small>}
              </span>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}

function AuthActions({ card, messageId }: ToolCardProps) {
  const app = useApp();
  const [isSkipping, startSkipping] = useTransition();
  const { auth_url, provider, title } = card;
  const canSkip = provider !== "" && canSkipToolAuth(card);
  if (!auth_url && !canSkip) return null;
  return (
    <footer>
      {auth_url && (
        <Button
          variant="primary"
          size="small"
          onClick={() => openToolAuthorization(app, messageId, auth_url, title || "Подключение календаря")}
        >
          {card.action_label || "Подключить"}
        </Button>
      )}
      {canSkip && (
        <Button
          size="small"
          busy={isSkipping}
          onClick={() => {
            const skipped = skipToolAuthorization(app, messageId, provider);
            startSkipping(() => skipped);
          }}
        >
          {card.skip_label || `Продолжить без ${provider}`}
        </Button>
      )}
    </footer>
  );
}
