import { classNames } from "../../look/classNames.ts";
import { ChevronDownGlyph, ChevronUpGlyph } from "../../look/icons/glyphs.ts";
import { useBotKeyboard, type BotKeyboardOptions } from "./useBotKeyboard.ts";

export function BotReplyKeyboard(options: BotKeyboardOptions) {
  const { keyboard, hidden, compact, canToggle, failed, toggle, pick } = useBotKeyboard(options);
  if (!keyboard) return null;
  return (
    <section className="botReplyKeyboard" aria-label="Клавиатура бота">
      {canToggle && (
        <button type="button" className="botKeyboardToggle" onClick={toggle}>
          {hidden ? <ChevronUpGlyph size="tiny" /> : <ChevronDownGlyph size="tiny" />}
          {hidden ? "Показать клавиатуру бота" : "Скрыть клавиатуру бота"}
        </button>
      )}
      {!hidden && (
        <div className={classNames("botReplyKeys scrolls", compact && "botReplyKeys-compact")}>
          {keyboard.map((row, rowIndex) => (
            <div key={rowIndex} className="botKeyRow">
              {row.map((text, index) => (
                <button
                  key={index}
                  type="button"
                  className="botKey"
                  // The caret stays in the field: the next keyboard may take this key away.
                  onMouseDown={(event) => event.preventDefault()}
                  onClick={() => void pick(text)}
                >
                  {text}
                </button>
              ))}
            </div>
          ))}
        </div>
      )}
      <p className="botKeyboardStatus botKeyboardStatus-failed" role="status">
        {failed && "Не удалось отправить ответ. Попробуйте ещё раз."}
      </p>
    </section>
  );
}
