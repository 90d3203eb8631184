import { useState } from "react";
import { conversationTitle } from "../../conversations/display/conversationTexts.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { spaceFolders } from "../../conversations/spaceFolders/spaceFolders.ts";
import { FormRow } from "../../look/administration/FormRow.tsx";
import { ChevronDownGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import type { TelegramImportJob } from "../../records/chatImport.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { updateStaged } from "./pollTelegramImportJob.ts";
import { byLabel, mapAuthor, mapTopic, importPreviewWarning, topicChoice } from "./importRules.ts";
import type { Candidate, TelegramImportDialogState } from "./importState.ts";

interface ChoiceRowProps {
  label: string;
  hint: string;
  value: string;
  disabled: boolean;
  /** Before the line. */
  fixed: readonly Candidate[];
  others: readonly Candidate[];
  /** How many such rows there are. */
  rowCount: number;
  onChange(value: string): void;
}

/** More of them, and the window would freeze for seconds. */
const MOST_OPTIONS = 3000;

const SHADOW: Candidate = { id: "", label: "Создать временного отправителя" };
const NEW_CHATS: readonly Candidate[] = [
  { id: "create_standard", label: "Создать стандартный чат" },
  { id: "create_public", label: "Создать публичный чат" },
];

/** Who the authors are here, and where the topics of a forum go. */
export function MappingFields({ staged, job }: { staged: TelegramImportDialogState; job: TelegramImportJob }) {
  const app = useApp();
  const chats = useFolderChats(staged);
  const { authors, topics, people, busy } = staged;
  const warning = importPreviewWarning(job, topics);
  return (
    <>
      <section className="importState">
        <h3>Авторы</h3>
        <p>По умолчанию будут созданы временные Telegram-отправители.</p>
        {authors.map((author) => (
          <ChoiceRow
            key={`${author.provider_chat_id} ${author.provider_user_id}`}
            label={author.display_name || author.username || author.provider_user_id}
            hint={author.username ? `@${author.username}` : author.provider_user_id}
            value={author.mapped_user_id ?? ""}
            disabled={busy}
            fixed={[SHADOW]}
            others={people}
            rowCount={authors.length}
            onChange={(userId) =>
              updateStaged(app, job.id, {
                authors: authors.map((other) => (other === author ? mapAuthor(author, userId) : other)),
              })
            }
          />
        ))}
      </section>
      {staged.target.kind === "forum" && (
        <section className="importState">
          <h3>Темы форума</h3>
          <p>Можно создать новые чаты в папке или направить тему в существующий чат.</p>
          {topics.map((topic) => (
            <ChoiceRow
              key={`${topic.provider_chat_id} ${topic.provider_thread_id}`}
              label={topic.title || "Telegram import"}
              hint={topic.weak_identity ? "Слабое определение темы" : topic.provider_thread_id || "default"}
              value={topicChoice(topic)}
              disabled={busy}
              fixed={NEW_CHATS}
              others={chats}
              rowCount={topics.length}
              onChange={(choice) =>
                updateStaged(app, job.id, {
                  topics: topics.map((other) => (other === topic ? mapTopic(topic, choice) : other)),
                })
              }
            />
          ))}
        </section>
      )}
      {warning && <Banner variant="warning">{warning}</Banner>}
    </>
  );
}

function ChoiceRow({ label, hint, value, disabled, fixed, others, rowCount, onChange }: ChoiceRowProps) {
  const [isTouched, setTouched] = useState(false);
  const options = [...fixed, ...others];
  const isFilled = isTouched || options.length * rowCount <= MOST_OPTIONS;
  const touch = () => setTouched(true);
  return (
    <FormRow label={label} hint={hint}>
      {(control) => (
        <span className="select">
          <select
            {...control}
            value={value}
            disabled={disabled}
            onPointerEnter={touch}
            onFocus={touch}
            onChange={(event) => onChange(event.target.value)}
          >
            {(isFilled ? options : options.filter(({ id }) => id === value)).map((one) => (
              <option key={one.id} value={one.id}>
                {one.label}
              </option>
            ))}
          </select>
          <ChevronDownGlyph size="small" />
        </span>
      )}
    </FormRow>
  );
}

function useFolderChats({ target }: TelegramImportDialogState): readonly Candidate[] {
  const me = useUserFacts();
  const folders = useSlice(spaceFolders, (state) => state.folders);
  const listed = useSlice(conversationList, (list) => list.byId);
  if (target.kind !== "forum") return [];
  const chatIds = folders.find(({ id }) => id === target.folderId)?.chatIds ?? [];
  return byLabel(
    [...chatIds].flatMap((id) => {
      const chat = listed.get(id);
      return chat ? [{ id, label: conversationTitle(chat, me) }] : [];
    }),
  );
}
