import { useState } from "react";
import { useTyped } from "../../frame/forms/useTyped.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { FieldError } from "../../look/controls/Field.tsx";
import { FileInput } from "../../look/controls/FileInput.tsx";
import { PaperclipGlyph } from "../../look/icons/glyphs.ts";
import { countOf } from "../../look/plural.ts";
import type { RecipientImportResult } from "../../records/eventRun.ts";
import { ActionButton, type DeskProps, OrganiserSection } from "./OrganiserSection.tsx";
import { RecipientRow } from "./RecipientRow.tsx";

const ORGANIZER_IMPORT_TEMPLATE = "first_name,last_name,phone,channel\nИван,Петров,+79990000001,velmo\n";
const ORGANIZER_IMPORT_ACCEPT =
  ".csv,.tsv,.xlsx,application/vnd.openxmlformats-officedocument.spreadsheetml.sheet,text/csv,text/tab-separated-values";
const FIRST_ROWS = 10;
const FURTHER_ROWS = 100;
const SHOWN_ERRORS = 4;

export function RecipientsSection({ desk, state }: DeskProps) {
  const { recipients, chosenFile, importResult } = state;
  const { typed, type } = useTyped<{ recipients: string }>(desk.form);
  const { recipients: recipientsText = "" } = typed;
  const [rowCount, setRowCount] = useState(FIRST_ROWS);
  const actions = (
    <>
      <ActionButton
        state={state}
        action="recipients-refresh"
        busyLabel="Обновляем..."
        onClick={() => void desk.refreshRecipients()}
      >
        Обновить
      </ActionButton>
      <ActionButton
        state={state}
        action="import-file"
        busyLabel="Загрузка..."
        disabled={!chosenFile}
        onClick={() => chosenFile && void desk.importRecipients(chosenFile)}
      >
        Загрузить файл
      </ActionButton>
      <ActionButton
        state={state}
        action="import-text"
        busyLabel="Загрузка..."
        disabled={!recipientsText.trim()}
        onClick={() => void desk.importRecipients(recipientsText)}
      >
        Импорт текста
      </ActionButton>
    </>
  );

  return (
    <OrganiserSection title="Участники" actions={actions}>
      <label className="organiserFile">
        <PaperclipGlyph size="small" />
        <span>{chosenFile?.name ?? "CSV, TSV или Excel .xlsx"}</span>
        <FileInput accept={ORGANIZER_IMPORT_ACCEPT} onFile={(file) => desk.store.setState({ chosenFile: file })} />
      </label>
      <textarea
        className="input organiserTable"
        aria-label="Список участников для импорта"
        rows={3}
        spellCheck={false}
        placeholder={ORGANIZER_IMPORT_TEMPLATE}
        value={recipientsText}
        onChange={({ target }) => type({ recipients: target.value })}
      />
      {importResult && <ImportSummary result={importResult} />}
      {recipients.length > 0 && (
        <ul className="organiserRecipients">
          {recipients.slice(0, rowCount).map((recipient) => (
            <RecipientRow key={recipient.id} desk={desk} state={state} recipient={recipient} />
          ))}
        </ul>
      )}
      {/* Anyone in the list may be the one who keeps the run from starting, or stands at the door. */}
      {recipients.length > rowCount && (
        <TextButton onClick={() => setRowCount(rowCount + FURTHER_ROWS)}>
          +{recipients.length - rowCount} еще
        </TextButton>
      )}
    </OrganiserSection>
  );
}

function ImportSummary({ result }: { result: RecipientImportResult }) {
  const errors = result.errors ?? [];
  const counts = [
    `Создано: ${result.created_count} из ${result.row_count}`,
    result.duplicate_count > 0 &&
      countOf(result.duplicate_count, ["дубль пропущен", "дубля пропущено", "дублей пропущено"]),
    errors.length > 0 && countOf(errors.length, ["ошибка", "ошибки", "ошибок"]),
  ];
  return (
    <div className="organiserImport">
      <strong role="status">{counts.filter(Boolean).join(" · ")}</strong>
      {errors.slice(0, SHOWN_ERRORS).map((error, index) => (
        <FieldError key={index}>{error}</FieldError>
      ))}
      {errors.length > SHOWN_ERRORS && <p>+{errors.length - SHOWN_ERRORS} еще</p>}
    </div>
  );
}
