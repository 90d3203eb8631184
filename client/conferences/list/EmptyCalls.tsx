import type { Glyph } from "../../look/icons/glyph.tsx";
import { AlertGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import type { CallsLoad } from "./useCallsLoad.ts";

interface EmptyCallsProps {
  load: CallsLoad;
  query: string;
  icon: Glyph;
  title: string;
  text: string;
}

/** Why a tab shows nothing. */
export function EmptyCalls({ load, query, icon, title, text }: EmptyCallsProps) {
  if (load === "loading") return <Spinner label="Загрузка звонков" />;
  if (load === "failed") {
    return (
      <EmptyState
        role="alert"
        icon={AlertGlyph}
        title="Не удалось загрузить звонки"
        text="Список появится, как только сервер ответит."
      />
    );
  }
  return <EmptyState icon={icon} title={query.trim() ? "Ничего не найдено" : title} text={text} />;
}
