/*
 * Shows the company details that go on new invoices and lets a manager edit them in a dialog. The
 * stored contact is one text, which is parsed into fields for display and for the form. The dialog
 * edits its own copy and closes only after the save has succeeded. The error text is shared with
 * the whole billing page, so the dialog decides for itself when to show it.
 */
import { useState, type ChangeEvent } from "react";
import { RecordRow } from "../../../look/administration/RecordRow.tsx";
import { Button } from "../../../look/controls/Button.tsx";
import { TextAreaField, TextField } from "../../../look/controls/Field.tsx";
import { BuildingGlyph } from "../../../look/icons/glyphs.ts";
import { FormDialog } from "../../../look/overlays/FormDialog.tsx";
import { Banner } from "../../../look/status/Banner.tsx";
import { useApp } from "../../../runtime/context.ts";
import { parsePayerDetails, type PayerDetails } from "../billingRules.ts";
import { savePayerDetails } from "../purchases.ts";
import type { AccountFacts } from "../spaceBilling.ts";

interface PayerRowProps extends AccountFacts {
  error: string;
}

export function PayerRow({ error, ...facts }: PayerRowProps) {
  const [editing, setEditing] = useState(false);
  // Without a profile or contact the parser gets an empty text, and the row relies on payer.name
  // to tell whether details were given.
  const payer = parsePayerDetails(facts.account.profile?.billing_contact ?? "");
  // Empty codes are filtered out before joining, so a payer with an ИНН but no КПП gets no stray
  // separator.
  const codes = [payer.inn && `ИНН ${payer.inn}`, payer.kpp && `КПП ${payer.kpp}`].filter(Boolean).join(" · ");
  // The dialog is mounted only while editing, so each opening starts again from the saved details
  // and drops what was typed and cancelled.
  return (
    <div className="card recordCard">
      <ul>
        <RecordRow
          picture={
            <span className="listRowIcon">
              <BuildingGlyph />
            </span>
          }
          title="Реквизиты компании"
          lines={
            payer.name ? (
              <>
                <small>
                  <b>{payer.name}</b>
                </small>
                {codes && <small>{codes}</small>}
              </>
            ) : (
              <small>Не указаны. Будут использованы только для новых счетов после сохранения.</small>
            )
          }
        >
          <div className="recordActions">
            <Button variant="quiet" size="small" disabled={facts.busy} onClick={() => setEditing(true)}>
              {payer.name ? "Изменить" : "Указать"}
            </Button>
          </div>
        </RecordRow>
      </ul>
      {editing && <PayerDialog {...facts} payer={payer} error={error} onClose={() => setEditing(false)} />}
    </div>
  );
}

function PayerDialog({
  spaceId,
  busy,
  payer,
  error,
  onClose,
}: PayerRowProps & { payer: PayerDetails; onClose: () => void }) {
  const app = useApp();
  // The prop is only the starting value. An account read again while the dialog is open does not
  // overwrite what is being typed.
  const [details, setDetails] = useState(payer);
  // The error may come from an earlier purchase, so it is shown here only after a save from this
  // dialog has failed.
  const [failed, setFailed] = useState(false);
  // Builds the props shared by the four inputs. While busy they are read-only, so the text cannot
  // drift from what is being sent.
  const field = (name: keyof PayerDetails) => ({
    value: details[name],
    autoComplete: "off",
    readOnly: busy,
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      setDetails({ ...details, [name]: target.value }),
  });

  async function save() {
    const saved = await savePayerDetails(app, spaceId, details);
    setFailed(!saved);
    if (saved) onClose();
  }

  // A name of spaces alone counts as missing and marks the form incomplete; the other fields may
  // stay empty.
  return (
    <FormDialog
      title="Реквизиты компании"
      closeLabel="Закрыть"
      submitLabel="Сохранить"
      busy={busy}
      incomplete={!details.name.trim()}
      onSubmit={() => void save()}
      onClose={onClose}
    >
      <div className="payerForm">
        <TextField label="Название компании" {...field("name")} />
        <div className="formGrid">
          <TextField label="ИНН" inputMode="numeric" {...field("inn")} />
          <TextField label="КПП" inputMode="numeric" {...field("kpp")} />
        </div>
        <TextAreaField label="Юридический адрес" rows={3} {...field("address")} />
        {failed && error && <Banner variant="danger">{error}</Banner>}
      </div>
    </FormDialog>
  );
}
