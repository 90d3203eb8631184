import { useState, type SubmitEvent } from "react";
import { EditPane } from "../../chats/details/EditPane.tsx";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { type Typed, useTyped } from "../../frame/forms/useTyped.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { Button } from "../../look/controls/Button.tsx";
import { TextAreaField } from "../../look/controls/Field.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { AlertGlyph, ArrowLeftGlyph, PhoneGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import { Card } from "../../look/surfaces/Card.tsx";
import type { PublicServiceEntry, PublicServiceProfile } from "../../records/clientService.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { publicService } from "./publicServiceState.ts";
import { LineList, ServiceHero } from "./ServiceLines.tsx";

/** The service of a space, from which a signed-in client writes to one of its lines or calls it. */
export function PublicServicePanel({ panel }: { panel: DetailsPanel<"public-service-profile"> }) {
  const app = useApp();
  const me = useUserFacts();
  const { profile, profileError } = useSlice(publicService, (state) => state);
  const { returnToSpaceDetails: place } = panel;
  const back = () =>
    place ? app.do.spaces.openSpaceSettings(place.spaceId, place.tab) : app.do.navigation.closeDetailsPanel();
  const backButton = <IconButton icon={ArrowLeftGlyph} label="Назад" onClick={back} />;
  return (
    <EditPane title={profile?.title ?? "Клиентский сервис"} hideHeader onBack={back}>
      {profile ? (
        <>
          <ServiceHero profile={profile} avatarSrc={userAvatarSrc(profile, me)}>
            <div className="placeBar">{backButton}</div>
          </ServiceHero>
          <Lines key={profile.space_id} profile={profile} />
        </>
      ) : (
        <div className="serviceUnavailable">
          {backButton}
          {profileError ? (
            <EmptyState role="alert" icon={AlertGlyph} title="Клиентский сервис" text={profileError} />
          ) : (
            <p role="status">
              <Spinner /> Загружаем клиентский сервис…
            </p>
          )}
        </div>
      )}
    </EditPane>
  );
}

interface ServiceRequest {
  readonly text: string;
  /** The line that it is meant for. */
  readonly lineId: string;
}

function Lines({ profile: { space_id, entries = [] } }: { profile: PublicServiceProfile }) {
  const draft = useTyped<ServiceRequest>(`serviceRequest:${space_id}`);
  const selected = entries.find((line) => line.space_folder_id === draft.typed.lineId) ?? entries[0];
  return (
    <section className="detailsColumn" aria-label="Куда обратиться">
      <div className="serviceIntro">
        <h3>Куда обратиться</h3>
        <p>
          {selected
            ? "Выберите направление и отправьте первое сообщение."
            : "Сейчас нет доступных направлений для обращения."}
        </p>
      </div>
      {selected && (
        <>
          <LineList
            lines={entries}
            selected={selected}
            channelsOf={serviceEntryChannelsText}
            onSelect={(line) => draft.type({ lineId: line.space_folder_id })}
          />
          <RequestForm line={selected} draft={draft} />
        </>
      )}
    </section>
  );
}

/** What was typed stays when another line is chosen. */
function RequestForm({ line, draft }: { line: PublicServiceEntry; draft: Typed<ServiceRequest> }) {
  const app = useApp();
  const { text = "" } = draft.typed;
  const isBusy = useSlice(publicService, ({ busyLineIds }) => busyLineIds.includes(line.space_folder_id));
  const [action, setAction] = useState<"message" | "call">("message");
  async function send(event: SubmitEvent) {
    event.preventDefault();
    setAction("message");
    if (await app.do.publicService.sendServiceRequestMessage(line.space_folder_id, text.trim())) draft.forget();
  }
  function call() {
    setAction("call");
    void app.do.publicService.callServiceQueue(line.space_folder_id);
  }
  if (!line.chat_enabled && !line.call_enabled) return null;
  return (
    <Card className="serviceRequestForm" aria-label={line.title}>
      <form onSubmit={(event) => void send(event)}>
        {line.chat_enabled && (
          <TextAreaField
            label="Сообщение"
            rows={4}
            placeholder="Опишите, чем вам помочь"
            value={text}
            onChange={(event) => draft.type({ text: event.target.value, lineId: line.space_folder_id })}
          />
        )}
        <div>
          {line.call_enabled && (
            <Button icon={PhoneGlyph} busy={isBusy && action === "call"} disabled={isBusy} onClick={call}>
              {isBusy && action === "call" ? "Звоним…" : "Позвонить"}
            </Button>
          )}
          {line.chat_enabled && (
            <Button
              type="submit"
              variant="primary"
              busy={isBusy && action === "message"}
              disabled={isBusy || !text.trim()}
            >
              {isBusy && action === "message" ? "Отправляем…" : "Отправить обращение"}
            </Button>
          )}
        </div>
      </form>
    </Card>
  );
}

function serviceEntryChannelsText({ chat_enabled, call_enabled }: PublicServiceEntry): string {
  return [chat_enabled && "Чат", call_enabled && "Звонок"].filter(Boolean).join(" и ") || "Направление";
}
