import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, StatusPill } from "../../look/administration/RecordRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { IncomingGlyph, PlusGlyph } from "../../look/icons/glyphs.ts";
import { Badge } from "../../look/status/Badge.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { useApp } from "../../runtime/context.ts";
import { DeleteButton } from "./DeleteButton.tsx";
import type { TelephonyFacts } from "./TelephonyFacts.ts";
import { handleCreateSipTrunk } from "./telephonyActions.ts";
import { useEntryForm } from "./useEntryForm.ts";

export function TrunksSection({ telephony, busy }: TelephonyFacts) {
  const app = useApp();
  const { sip_trunks: trunks = [] } = telephony;
  const { texts, field, submit } = useEntryForm({ title: "", sipDomain: "", inboundIdentifier: "" });
  const isComplete = Boolean(texts.title && texts.sipDomain);

  return (
    <PageSection
      title={
        <>
          SIP-транки<Badge variant="muted">{trunks.length}</Badge>
        </>
      }
      hint="Транк принимает входящие звонки от ВАТС без SIP REGISTER."
    >
      <div className="card recordCard">
        <form
          className="inlineEditor"
          aria-label="Новый SIP-транк"
          noValidate
          onSubmit={(event) =>
            void submit(event, async () => {
              const inboundIdentifier = texts.inboundIdentifier || undefined;
              return isComplete && handleCreateSipTrunk(app, { ...texts, inboundIdentifier, active: true });
            })
          }
        >
          <div className="formGrid telephonyThree">
            <TextField label="Название" placeholder="Входящий транк" {...field("title")} />
            <TextField label="SIP-домен" placeholder="sip.example.com" {...field("sipDomain")} />
            <TextField
              label="Идентификатор входящего транка"
              placeholder="Например, trunk-main"
              {...field("inboundIdentifier")}
            />
          </div>
          <div className="buttonRow buttonRow-end">
            <Button type="submit" icon={PlusGlyph} disabled={busy || !isComplete}>
              Добавить SIP-транк
            </Button>
          </div>
        </form>
        {trunks.length === 0 ? (
          <EmptyState
            title="Пока нет SIP-транков"
            text="Добавьте транк, если ВАТС направляет входящие звонки в Велмо без регистрации."
          />
        ) : (
          <ul aria-label="SIP-транки">
            {trunks.map(({ id, title, sip_domain, inbound_identifier, active }) => (
              <RecordRow
                key={id}
                picture={
                  <span className="listRowIcon">
                    <IncomingGlyph />
                  </span>
                }
                title={
                  <>
                    {title}
                    <StatusPill state={active ? "active" : undefined}>{active ? "активен" : "выключен"}</StatusPill>
                  </>
                }
                lines={
                  <small>
                    <code>{sip_domain}</code>
                    {inbound_identifier && (
                      <>
                        {" · "}
                        <code>{inbound_identifier}</code>
                      </>
                    )}
                  </small>
                }
              >
                <div className="recordActions">
                  <DeleteButton kind="trunk" id={id} name={title} busy={busy} />
                </div>
              </RecordRow>
            ))}
          </ul>
        )}
      </div>
    </PageSection>
  );
}
