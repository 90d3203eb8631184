import { useEffect, useRef } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { ArrowLeftGlyph, BanGlyph } from "../../look/icons/glyphs.ts";
import { useApp } from "../../runtime/context.ts";
import "./entry.css";

export function ConferenceJoinRejected({ title }: { title: string }) {
  const app = useApp();
  const heading = useRef<HTMLHeadingElement>(null);
  useEffect(() => heading.current?.focus(), []);

  function leave() {
    app.do.navigation.selectSidebarFilter("calls");
    app.do.navigation.showPhonePane("list");
  }

  return (
    <div className="doorStage canvas">
      <div className="doorScroll scrolls">
        <section className="door door-single" aria-label="Результат запроса на вход">
          <div className="doorForm">
            <div className="doorNotice">
              <span className="doorMark doorMark-refused">
                <BanGlyph />
              </span>
              <small>{title}</small>
              <h3 ref={heading} tabIndex={-1}>
                Запрос на вход отклонён
              </h3>
              <p>
                Участник конференции не подтвердил ваш вход. Ожидание завершено — свяжитесь с организатором, чтобы
                уточнить возможность участия.
              </p>
            </div>
            <div className="doorActions">
              <Button size="large" wide icon={ArrowLeftGlyph} onClick={leave}>
                Вернуться к звонкам
              </Button>
            </div>
          </div>
        </section>
      </div>
    </div>
  );
}
