import { DEFAULT_MESSAGE_TEXT_SIZE, MESSAGE_TEXT_SIZES, useMessageTextSize } from "../../core/messageText/textSize.ts";
import { Segments } from "../../look/controls/Segments.tsx";
import { CheckDoubleGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { useSlice } from "../../runtime/context.ts";
import { sessionState } from "../../session/sessionState.ts";
import { SettingsSection } from "../page/SettingsSection.tsx";
import "../../content/markdown/markdown.css";
import "../../thread/message/MessageRow.css";

const SIZES = MESSAGE_TEXT_SIZES.map((value) => ({
  value,
  label: value === DEFAULT_MESSAGE_TEXT_SIZE ? `${value} · По умолчанию` : value,
}));

export function MessageTextSizeSetting() {
  const userId = useSlice(sessionState, ({ session }) => session?.user.id ?? "");
  const { size, changeSize, persistenceFailed } = useMessageTextSize(userId);
  return (
    <SettingsSection title="Размер текста сообщений" hint="Для сообщений и поля ввода на этом устройстве.">
      <Segments
        className="segments-sizes"
        label="Размер текста сообщений"
        options={SIZES}
        value={size}
        onChange={changeSize}
      />
      <div className="textPreview canvas" role="group" aria-label="Предпросмотр текста сообщения">
        <div className="bubble">
          Встречаемся в <strong>15:00</strong>. See you soon!
        </div>
        <div className="bubble bubble-own">
          <div className="bubbleText messageMarkdown">
            <span>
              <em>План встречи</em> и <code>план.md</code> уже в чате.
            </span>
            <span className="bubbleFoot bubbleFoot-read">
              <time>12:45</time>
              <CheckDoubleGlyph />
            </span>
          </div>
        </div>
      </div>
      {persistenceFailed && (
        <Banner variant="warning">Размер изменён для этой сессии. Настройку не удалось сохранить на устройстве.</Banner>
      )}
    </SettingsSection>
  );
}
