import { useState, type FormEvent, type ReactNode } from "react";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow } from "../../look/administration/RecordRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { SelectField, TextField } from "../../look/controls/Field.tsx";
import { PlusGlyph } from "../../look/icons/glyphs.ts";
import { Badge } from "../../look/status/Badge.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { SpaceMember } from "../../records/space.ts";
import type { TelephonyBinding, TelephonyExtension } from "../../records/telephony.ts";
import { fullName } from "../../records/user.ts";
import { useApp } from "../../runtime/context.ts";
import { FaceOf } from "../../spaces/members/FaceOf.tsx";
import { spaceMemberName } from "../../spaces/members/memberRules.ts";
import { callSourceKey, callSourceOf, inboundSourceLabel, inboundSourceOptions } from "./callSourceRules.ts";
import { DeleteButton } from "./DeleteButton.tsx";
import type { TelephonyFacts } from "./TelephonyFacts.ts";
import { handleCreateInternalExtension, handleCreateNumberBinding } from "./telephonyActions.ts";
import { useEntryForm } from "./useEntryForm.ts";

/** Numbers inside the exchange that ring a user. */
export function ExtensionsSection(facts: TelephonyFacts) {
  const app = useApp();
  const { velmo_extensions: extensions = [], settings } = facts.telephony;
  const route = useRoute(facts);
  const { texts, field, submit } = useEntryForm({ extension: "" });
  const isComplete = route.isComplete && Boolean(texts.extension);
  const prefix = settings?.velmo_extension_prefix;

  return (
    <NumberSection
      title="Добавочные номера"
      hint="Внутренние добавочные PBX, которые звонят выбранному пользователю в Велмо."
      count={extensions.length}
      emptyTitle="Нет добавочных номеров"
      emptyText="Добавьте добавочный, если PBX будет переадресовывать вызовы в Велмо по внутренним номерам пользователей."
      buttonLabel="Добавить"
      disabled={facts.busy || !isComplete}
      onSubmit={(event) =>
        void submit(
          event,
          async () => isComplete && handleCreateInternalExtension(app, { ...route.input, ...texts, active: true }),
        )
      }
      fields={
        <div className="formGrid telephonyThree">
          {route.fields}
          <TextField label="Добавочный номер" placeholder="5" {...field("extension")} />
        </div>
      }
    >
      {extensions.map((entry) => (
        <RouteRow key={entry.id} kind="extension" number={entry.extension} entry={entry} facts={facts}>
          {prefix && <Chip>{`PBX маршрут: ${prefix}${entry.extension}`}</Chip>}
        </RouteRow>
      ))}
    </NumberSection>
  );
}

/** Numbers of the outside world that ring a user. */
export function BindingsSection(facts: TelephonyFacts) {
  const app = useApp();
  const { bindings = [] } = facts.telephony;
  const route = useRoute(facts);
  const { texts, field, submit } = useEntryForm({ didOrExtension: "", displayLabel: "" });
  const isComplete = route.isComplete && Boolean(texts.didOrExtension);

  return (
    <NumberSection
      title="Привязки входящих"
      hint="Внешние номера или точные входящие маршруты, которые звонят выбранному пользователю в Велмо."
      count={bindings.length}
      emptyTitle="Нет входящих привязок"
      emptyText="Добавьте DID или внутренний добавочный, чтобы входящие вызовы из PBX направлялись нужному пользователю в Велмо."
      buttonLabel="Добавить привязку"
      disabled={facts.busy || !isComplete}
      onSubmit={(event) =>
        void submit(event, async () => {
          const displayLabel = texts.displayLabel || undefined;
          return isComplete && handleCreateNumberBinding(app, { ...route.input, ...texts, displayLabel, active: true });
        })
      }
      fields={
        <div className="formGrid">
          {route.fields}
          <TextField label="Входящий номер или добавочный" placeholder="+7495..." {...field("didOrExtension")} />
          <TextField label="Метка контакта" placeholder="Клиентская линия" {...field("displayLabel")} />
        </div>
      }
    >
      {bindings.map((entry) => (
        <RouteRow key={entry.id} kind="binding" number={entry.did_or_extension} entry={entry} facts={facts}>
          {entry.display_label && <Chip>{entry.display_label}</Chip>}
        </RouteRow>
      ))}
    </NumberSection>
  );
}

/**
 * Where the calls come from, and whom they ring. It stays chosen for the next number, and a choice that is gone gives way
 * to the first that there is.
 */
function useRoute({ telephony, members, userId }: TelephonyFacts) {
  const [chosen, setChosen] = useState({ source: "", user: "" });
  const { sip_accounts: [firstAccount] = [], sip_trunks: [firstTrunk] = [] } = telephony;
  const sources = inboundSourceOptions(telephony);
  const source =
    sources.find(({ key }) => key === chosen.source)?.key ??
    callSourceKey({ sip_account_id: firstAccount?.id, sip_trunk_id: firstAccount ? undefined : firstTrunk?.id });
  const [user = ""] = [chosen.user, userId, members[0]?.user_id].filter((id) =>
    members.some((member) => member.user_id === id),
  );
  const { sip_account_id: sipAccountId, sip_trunk_id: sipTrunkId } = callSourceOf(source);
  return {
    input: { sipAccountId, sipTrunkId, userId: user },
    isComplete: Boolean(source && user),
    fields: (
      <>
        <SelectField
          label="Источник звонка"
          value={source}
          disabled={sources.length === 0}
          onChange={({ target }) => setChosen({ ...chosen, source: target.value })}
        >
          {sources.length === 0 && <option value="">Сначала добавьте SIP-регистрацию или SIP-транк</option>}
          {sources.map(({ key, label }) => (
            <option key={key} value={key}>
              {label}
            </option>
          ))}
        </SelectField>
        <SelectField
          label="Пользователь в Велмо"
          value={user}
          onChange={({ target }) => setChosen({ ...chosen, user: target.value })}
        >
          {members.map((member) => (
            <option key={member.user_id} value={member.user_id}>
              {telephonyMemberLabel(member)}
            </option>
          ))}
        </SelectField>
      </>
    ),
  };
}

function telephonyMemberLabel(member: SpaceMember): string {
  return fullName(member.user) || spaceMemberName(member);
}

interface NumberSectionProps {
  title: string;
  hint: string;
  count: number;
  emptyTitle: string;
  emptyText: string;
  buttonLabel: string;
  disabled: boolean;
  fields: ReactNode;
  onSubmit(event: FormEvent): void;
  /** Its rows. */
  children: ReactNode;
}

function NumberSection(props: NumberSectionProps) {
  const { title, hint, count, emptyTitle, emptyText, buttonLabel, disabled, fields, onSubmit, children } = props;
  return (
    <PageSection
      title={
        <>
          {title}
          <Badge variant="muted">{count}</Badge>
        </>
      }
      hint={hint}
    >
      <div className="card recordCard">
        <form className="inlineEditor" aria-label={title} noValidate onSubmit={onSubmit}>
          {fields}
          <div className="buttonRow buttonRow-end">
            <Button type="submit" icon={PlusGlyph} disabled={disabled}>
              {buttonLabel}
            </Button>
          </div>
        </form>
        {count === 0 ? <EmptyState title={emptyTitle} text={emptyText} /> : <ul aria-label={title}>{children}</ul>}
      </div>
    </PageSection>
  );
}

interface RouteRowProps {
  kind: "binding" | "extension";
  number: string;
  entry: TelephonyBinding | TelephonyExtension;
  facts: TelephonyFacts;
  /** What classifies it. */
  children: ReactNode;
}

function RouteRow({ kind, number, entry, facts, children }: RouteRowProps) {
  const member = facts.members.find(({ user_id }) => user_id === entry.user_id);
  const name = member ? telephonyMemberLabel(member) : "Не участник пространства";
  return (
    <RecordRow
      picture={<FaceOf name={name} user={member?.user} />}
      title={
        <>
          {number}
          {children}
        </>
      }
      lines={
        <small>
          <b>{name}</b> · {inboundSourceLabel(entry, facts.telephony)}
        </small>
      }
    >
      <div className="recordActions">
        <DeleteButton kind={kind} id={entry.id} name={number} busy={facts.busy} />
      </div>
    </RecordRow>
  );
}
