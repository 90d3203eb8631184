import type { SidebarSelection } from "../../conversations/list/sidebarFilterRules.ts";
import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import type { SidebarFilter, SidebarScope } from "../../frame/navigation/navigationState.ts";
import { ChatGlyph, SearchGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";

const EMPTY_TEXTS: Record<SidebarFilter | SidebarScope["kind"] | "search", [title: string, description: string]> = {
  search: ["Ничего не найдено", "Попробуйте другой запрос или начните новый чат через поиск."],
  space: [
    "В этом пространстве пока пусто",
    "Создайте новую группу внутри пространства или дождитесь появления связанных чатов.",
  ],
  spaceFolder: ["Папка пуста", "Создайте группу или добавьте AI-агента через меню рядом с названием папки."],
  folder: ["Папка пуста", "Добавьте сюда нужные чаты из меню текущего чата."],
  threads: ["Пока нет тредов", "Выберите сообщение в группе пространства и создайте ветку обсуждения через его меню."],
  channel: [
    "Нет каналов",
    CHANNELS_ENABLED
      ? "Откройте пространство и нажмите на карандаш над списком его чатов."
      : "Функция каналов сейчас отключена.",
  ],
  group: ["Нет групп", "Создайте группу или найдите участников через поиск."],
  dm: ["Нет личных чатов", "Начните новый диалог через поле поиска."],
  calls: ["Нет звонков", "Здесь появятся входящие, пропущенные и завершённые звонки."],
  all: [
    "Пока пусто",
    CHANNELS_ENABLED ? "Начните с нового диалога, группы или канала." : "Начните с нового диалога или группы.",
  ],
};

/** What the sidebar shows in place of an empty list. */
export function NoChats({ selection: { filter, scope, query } }: { selection: SidebarSelection }) {
  const isSearch = query.trim() !== "";
  const [title, text] = EMPTY_TEXTS[isSearch ? "search" : (scope?.kind ?? filter)];
  const icon = isSearch ? SearchGlyph : ChatGlyph;
  return <EmptyState className="chatListNotice scrolls" icon={icon} title={title} text={text} />;
}
