import { useRef, useState } from "react";
import { trimmedText } from "../../../shared/untrusted.ts";
import { hiddenSite } from "../../content/markdown/hiddenSite.ts";
import { apiSendBotCallback } from "../../core/endpoints/bots.ts";
import { ArrowUpRightGlyph } from "../../look/icons/glyphs.ts";
import { showAlert } from "../../look/overlays/questions.tsx";
import { useApp } from "../../runtime/context.ts";
import { currentLogin, loginSignal } from "../../session/login.ts";
import type { ContentProps } from "../message/messageContent.ts";
import { parseBotMarkup, safeExternalUrl, type BotButton } from "./botRules.ts";

export function BotInlineKeyboard({ message, senderLabel }: ContentProps) {
  const app = useApp();
  const rows = parseBotMarkup(message)?.reply_markup.inline_keyboard ?? [];
  const [pending, setPending] = useState(false);
  const [notice, setNotice] = useState("");
  const isAsking = useRef(false);

  async function press(data: string) {
    const login = currentLogin(app);
    if (!login || isAsking.current) return;
    setPending((isAsking.current = true));
    setNotice("");
    try {
      const answer = await apiSendBotCallback(login.accessToken, message.conversation_id, message.id, data);
      const text = trimmedText(answer.text);
      if (!text || !answer.show_alert) setNotice(text);
      else if (login.isCurrent()) void showAlert({ title: senderLabel, text, signal: loginSignal(app) });
    } catch (error) {
      console.warn("[bots] a callback failed", error);
      setNotice("Не удалось выполнить команду");
    } finally {
      setPending((isAsking.current = false));
    }
  }

  function drawButton({ text, url, callback_data: data }: BotButton, index: number) {
    const href = safeExternalUrl(url);
    return href ? (
      <a key={index} className="botKey" href={href} title={href} target="_blank" rel="noreferrer">
        {text}
        {hiddenSite(text, href)}
        <ArrowUpRightGlyph size="tiny" />
      </a>
    ) : (
      <button
        key={index}
        type="button"
        className="botKey"
        disabled={!data}
        // Not `disabled`: the pressed button keeps the focus.
        aria-disabled={pending || undefined}
        onClick={() => data && void press(data)}
      >
        {text}
      </button>
    );
  }

  if (rows.length === 0 && !pending && !notice) return null;
  return (
    <div className="botInlineKeyboard" role="group" aria-label="Кнопки бота" data-selection-ignore>
      {rows.map((row, index) => (
        <div key={index} className="botKeyRow">
          {row.map(drawButton)}
        </div>
      ))}
      <p className="botKeyboardStatus" role="status">
        {pending ? "Ожидание ответа…" : notice}
      </p>
    </div>
  );
}
