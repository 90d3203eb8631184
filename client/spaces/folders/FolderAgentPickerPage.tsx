import { useState } from "react";
import { EditPane } from "../../chats/details/EditPane.tsx";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { addAgentToSpaceFolder } from "../../conversations/spaceFolders/spaceFolderHandlers.ts";
import { spaceFolders } from "../../conversations/spaceFolders/spaceFolders.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { CheckGlyph, SparkleGlyph } from "../../look/icons/glyphs.ts";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Card } from "../../look/surfaces/Card.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import { useApp, useSlice, useSliceShallow } from "../../runtime/context.ts";
import { loginSignal } from "../../session/login.ts";
import { useSpaceAgents } from "../agents/useSpaceAgents.ts";
import { FaceOf } from "../members/FaceOf.tsx";
import { folderAgentCandidates } from "./folderAgentCandidates.ts";

const SEARCH_LABEL = "Поиск AI-агентов";

export function FolderAgentPickerPage({ panel }: { panel: DetailsPanel<"space-folder-agent-picker"> }) {
  const app = useApp();
  const folder = useSlice(spaceFolders, ({ folders }) => folders.find(({ id }) => id === panel.folderId));
  const chats = useSliceShallow(
    conversationList,
    ({ byId }) => folder?.chatIds.flatMap((id) => byId.get(id) ?? []) ?? [],
  );
  const load = useSpaceAgents(panel.spaceId, "Не удалось загрузить AI-агентов пространства");
  const { agents } = load;
  const [query, setQuery] = useState("");
  const [selectedId, setSelectedId] = useState("");
  const { saving, error, run } = useFormRequest("Не удалось добавить AI-агента в папку");
  const options = folderAgentCandidates(agents?.virtualUsers ?? [], chats, query);
  const selected = options.find(({ id }) => id === selectedId);

  async function confirmFolderAgentLink() {
    if (!folder || !selected) return;
    const question = {
      title: "Это приватный AI-агент.",
      text: "После добавления он станет доступен всем пользователям этой папки. Продолжить?",
      signal: loginSignal(app),
    };
    if (!selected.isPrivate || (await askToConfirm(question))) await addAgentToSpaceFolder(app, folder, selected.id);
  }

  return (
    <EditPane
      title="Добавить AI-агента"
      subtitle={`Личный чат с агентом будет доступен всем пользователям папки «${folder?.title ?? "Папка"}».`}
      backLabel="Назад"
      footer={
        <Button
          variant="primary"
          size="large"
          wide
          busy={saving}
          disabled={!folder || !selected}
          onClick={() => void run(confirmFolderAgentLink)}
        >
          Добавить
        </Button>
      }
    >
      <div className="detailsColumn">
        <SearchField label={SEARCH_LABEL} placeholder={SEARCH_LABEL} value={query} onChange={setQuery} />
        {!folder && <Banner variant="danger">Папка удалена или больше недоступна.</Banner>}
        {error && <Banner variant="danger">{error}</Banner>}
        {(load.error || !agents) && (
          <SectionStatus waitingText="Загружаем AI-агентов…" error={load.error} onRetry={load.retry} />
        )}
        {agents && (
          <Card list aria-label="AI-агенты">
            {options.map(({ id, label, isPrivate, user }) => (
              <ListRow
                key={id}
                aria-pressed={id === selectedId}
                start={<FaceOf name={label} user={user} />}
                title={label}
                subtitle={isPrivate ? "Приватный AI-агент" : "AI-агент пространства"}
                end={
                  id === selectedId ? (
                    <Chip variant="accent" icon={CheckGlyph}>
                      Выбран
                    </Chip>
                  ) : (
                    <Chip>Выбрать</Chip>
                  )
                }
                onClick={() => setSelectedId(id)}
              />
            ))}
            {options.length === 0 && (
              <EmptyState
                icon={SparkleGlyph}
                title="Нет доступных AI-агентов"
                text="Все активные агенты пространства уже добавлены или не найдены."
              />
            )}
          </Card>
        )}
      </div>
    </EditPane>
  );
}
