import { useEffect, useRef } from "react";
import { conversationTitle } from "../../conversations/display/conversationTexts.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { spaceList } from "../../conversations/list/conversationList.ts";
import { useConversation } from "../../conversations/list/listViews.ts";
import { formatDateTime } from "../../core/dates/shortDateRules.ts";
import { joinTexts } from "../../frame/forms/joinTexts.ts";
import { SharedText } from "../../frame/forms/SharedText.tsx";
import { useTyped } from "../../frame/forms/useTyped.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { Button, TextButton } from "../../look/controls/Button.tsx";
import { Segments } from "../../look/controls/Segments.tsx";
import { CheckGlyph, ChevronDownGlyph, ClockGlyph, DocumentGlyph, LockGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { ConversationMemo, MemoAccessScope, MemoOperation } from "../../records/memo.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { EditPane } from "../details/EditPane.tsx";
import { MEMO_NOT_UPDATED } from "./memoOperations.ts";
import { canChangeMemo, isSameMemoText } from "./memoRules.ts";
import { MemoSheet } from "./MemoSheet.tsx";
import {
  changeMemo,
  type ChatMemo,
  isMemoAvailable,
  isUnfinished,
  memoEdit,
  type MemoEdit,
  memoForm,
  memos,
} from "./memoState.ts";
import "./ConversationMemoPanel.css";

const MODES = [
  { value: "view", label: "Просмотр" },
  { value: "edit", label: "Редактировать" },
] as const;
const SCOPES: readonly MemoAccessScope[] = ["only_space_users", "all_members"];

export function ConversationMemoPanel({ panel: { conversationId } }: { panel: DetailsPanel<"conversation-memo"> }) {
  const app = useApp();
  const me = useUserFacts();
  const chat = useConversation(conversationId);
  const available = useSlice(spaceList, () => isMemoAvailable(app, chat));
  const state = useSlice(memos, ({ byChat }) => byChat[conversationId]) ?? {};
  const { memo, error } = state;
  const updatedAt = formatDateTime(memo?.updated_at);
  const load = () => void app.do.memo.loadConversationMemo(conversationId);
  useEffect(() => {
    void app.do.memo.loadConversationMemo(conversationId);
    // Only an unsaved text is a reason to come back to the editor.
    changeMemo(app, conversationId, { mode: memoEdit(app, conversationId) ? "edit" : "view" });
  }, [app, conversationId]);

  return (
    <EditPane
      title={chat ? `Заметки чата - ${conversationTitle(chat, me)}` : "Заметки чата"}
      meta={updatedAt && `Обновлено ${updatedAt}`}
    >
      <div className="memoPage">
        {!chat || !available ? (
          <EmptyState icon={LockGlyph} title="Заметки недоступны" text="Их видят только участники из пространства." />
        ) : memo ? (
          <Memo {...state} chat={chat} memo={memo} />
        ) : (
          <EmptyState role="status" icon={DocumentGlyph} title={error || "Загружаем memo…"}>
            {error && <Button onClick={load}>Повторить</Button>}
          </EmptyState>
        )}
      </div>
    </EditPane>
  );
}

function Memo({
  chat,
  memo,
  mode: chosenMode = "view",
  saving,
  error,
  operations = [],
}: ChatMemo & { chat: ConversationSummary; memo: ConversationMemo }) {
  const app = useApp();
  const change = (fields: ChatMemo) => changeMemo(app, chat.id, fields);
  const { typed, type, forget } = useTyped<MemoEdit>(memoForm(chat.id));
  const { text = memo.markdown, base = memo.markdown } = typed;
  // An edit outlives the right to it, so that the typed text is not lost without a word.
  const isEditable = canChangeMemo(chat) || typed.text !== undefined;
  const mode = isEditable ? chosenMode : "view";
  const isUnsaved = !isSameMemoText(text, memo.markdown);
  const isOutdated = isUnsaved && !saving && joinTexts({ text, base }, memo.markdown) === undefined;
  const bar = useRef<HTMLDivElement>(null);
  // The buttons of an edit go with it; the focus must not be left outside the page.
  useEffect(() => {
    if (document.activeElement === document.body)
      bar.current?.querySelector<HTMLElement>('[aria-checked="true"]')?.focus({ preventScroll: true });
  }, [mode, isUnsaved]);

  function dropEdit() {
    forget();
    change({ error: "" });
  }

  return (
    <>
      <div ref={bar} className="memoBar">
        <Access chat={chat} scope={memo.access_scope} />
        {isEditable ? (
          <Segments label="Режим memo" options={MODES} value={mode} onChange={(chosen) => change({ mode: chosen })} />
        ) : (
          <p className="memoAccess">Заметки канала ведут его администраторы.</p>
        )}
      </div>
      {error && (
        <Banner className="memoFailure" variant="danger">
          {error}
        </Banner>
      )}
      {isOutdated && (
        <Banner
          variant="warning"
          action={<TextButton onClick={() => void app.do.memo.saveMemo(chat.id, true)}>Оставить мои</TextButton>}
        >
          Те же строки изменил кто-то другой.
        </Banner>
      )}
      {isOutdated && (
        <details className="memoStored">
          <summary>
            Сохранённая версия
            <ChevronDownGlyph size="small" />
          </summary>
          <MemoSheet markdown={memo.markdown} />
        </details>
      )}
      <Queue operations={operations} />
      {mode === "edit" ? (
        <SharedText
          aria-label="Заметки чата"
          stored={memo.markdown}
          edit={typed}
          onEdit={(edit) => (edit ? type(edit) : forget())}
        />
      ) : text.trim() ? (
        <MemoSheet
          markdown={text}
          // The server counts the lines of the stored text.
          onToggleChecklistItem={
            isUnsaved || !canChangeMemo(chat)
              ? undefined
              : (line, checked) => {
                  forget();
                  void app.do.memo.toggleMemoChecklistLine(chat.id, line, checked);
                }
          }
        />
      ) : (
        <EmptyState icon={DocumentGlyph} title="memo пока пустой." />
      )}
      {(mode === "edit" || isUnsaved) && (
        <div className="memoActions">
          {isUnsaved && (
            <Button variant="quiet" disabled={saving} onClick={dropEdit}>
              Отменить изменения
            </Button>
          )}
          {!isOutdated && (
            <Button variant="primary" busy={saving} onClick={() => void app.do.memo.saveMemo(chat.id)}>
              {saving ? "Сохраняем…" : "Сохранить"}
            </Button>
          )}
        </div>
      )}
    </>
  );
}

function Access({ chat, scope = "all_members" }: { chat: ConversationSummary; scope: MemoAccessScope | undefined }) {
  const { memo } = useApp().do;
  const canChange = chat.space_id && (chat.role === "owner" || chat.role === "admin");
  if (!canChange) return <p className="memoAccess">Видят: {memoAccessScopeText(scope)}</p>;
  return (
    <div className="memoAccess" role="group" aria-label="Кто видит заметки">
      Видят:
      {SCOPES.map((offered) => (
        <Button
          key={offered}
          size="small"
          variant={offered === scope ? undefined : "quiet"}
          icon={offered === scope ? CheckGlyph : undefined}
          aria-pressed={offered === scope}
          onClick={() => void memo.setMemoAccess(chat.id, offered)}
        >
          {memoAccessScopeText(offered)}
        </Button>
      ))}
    </div>
  );
}

function Queue({ operations }: { operations: readonly MemoOperation[] }) {
  const { memo } = useApp().do;
  const having = (status: MemoOperation["status"]) => operations.filter((operation) => operation.status === status);
  // A text that was not saved waits in the editor.
  const failed = having("failed").filter(({ kind }) => kind !== "replace");
  return (
    <>
      {operations.some(isUnfinished) && (
        <Banner className="memoQueue" icon={ClockGlyph}>
          В очереди: {having("queued").length} · Выполняется: {having("processing").length}
        </Banner>
      )}
      {failed.map((operation) => (
        <RetryBanner key={operation.id} className="memoFailure" onRetry={() => void memo.retryMemoOperation(operation)}>
          {operation.error_message || MEMO_NOT_UPDATED}
        </RetryBanner>
      ))}
    </>
  );
}

function memoAccessScopeText(scope: MemoAccessScope): string {
  return scope === "only_space_users" ? "Только участники из пространства" : "Все участники чата";
}
