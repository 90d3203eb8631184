import { type Dispatch, type SetStateAction, useEffect, useState, type SubmitEvent } from "react";
import { apiGetPublicServiceProfile, apiSendGuestQueueMessage } from "../../core/endpoints/serviceQueues.ts";
import { absoluteApiUrl, withAvatarVersion } from "../../core/media/mediaUrl.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { Button } from "../../look/controls/Button.tsx";
import { TextAreaField, TextField } from "../../look/controls/Field.tsx";
import { AlertGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import { Card } from "../../look/surfaces/Card.tsx";
import type { PublicServiceEntry, PublicServiceProfile } from "../../records/clientService.ts";
import { LineList, ServiceHero } from "../publicService/ServiceLines.tsx";
import {
  type GuestTexts,
  guestVisitorId,
  keepGuestTexts,
  keptGuestTexts,
  publicServiceErrorText,
  publicServiceSpaceIdFromPath,
} from "./guestVisit.ts";
import "./PublicServicePage.css";

/** Where people without an account write to a space. It has no session, no runtime and no socket. */
export function PublicServicePage() {
  const [spaceId] = useState(() => publicServiceSpaceIdFromPath(location.pathname));
  const [profile, setProfile] = useState<PublicServiceProfile | null>(null);
  const [errorText, setErrorText] = useState(spaceId ? "" : "Публичный профиль не найден.");

  useEffect(followSystemTheme, []);
  useEffect(() => {
    if (!spaceId) return;
    let isShown = true;
    apiGetPublicServiceProfile(spaceId).then(
      (read) => isShown && setProfile(read),
      (error: unknown) => isShown && setErrorText(publicServiceErrorText(error)),
    );
    return () => void (isShown = false);
  }, [spaceId]);

  if (profile) return <GuestService profile={profile} />;
  return (
    <main className="guestPage guestPage-empty scrolls">
      {errorText ? (
        <EmptyState className="card" role="alert" icon={AlertGlyph} title="Клиентский сервис" text={errorText} />
      ) : (
        <p role="status">
          <Spinner /> Загрузка...
        </p>
      )}
    </main>
  );
}

function GuestService({ profile }: { profile: PublicServiceProfile }) {
  const lines = (profile.entries ?? []).filter((line) => line.chat_enabled && line.guest_chat_available);
  const spaceId = profile.space_id;
  const [typed, setTyped] = useState(() => keptGuestTexts(spaceId));
  useEffect(() => keepGuestTexts(spaceId, typed), [spaceId, typed]);
  const selected = lines.find((line) => line.space_folder_id === typed.lineId) ?? lines[0];
  const avatar = withAvatarVersion(profile.avatar_url, profile.avatar_version);
  useEffect(() => void (document.title = profile.title), [profile]);
  return (
    <main className="guestPage scrolls">
      <ServiceHero profile={profile} avatarSrc={absoluteApiUrl(avatar)} />
      <div className="guestColumn">
        {selected ? (
          <>
            <LineList
              lines={lines}
              selected={selected}
              channelsOf={() => "Чат"}
              onSelect={(line) => setTyped({ ...typed, lineId: line.space_folder_id })}
            />
            <GuestForm spaceId={spaceId} line={selected} typed={typed} setTyped={setTyped} />
          </>
        ) : (
          <Card className="guestNote">Пока нет доступных очередей.</Card>
        )}
      </div>
    </main>
  );
}

/** The theme that the page began with is that of whoever has signed in here last. */
function followSystemTheme(): () => void {
  const dark = matchMedia("(prefers-color-scheme: dark)");
  const follow = () => void (document.documentElement.dataset.theme = dark.matches ? "dark" : "light");
  follow();
  dark.addEventListener("change", follow);
  return () => dark.removeEventListener("change", follow);
}

interface Outcome {
  lineId: string;
  notice?: string;
  error?: string;
}

interface GuestFormProps {
  spaceId: string;
  line: PublicServiceEntry;
  typed: GuestTexts;
  setTyped: Dispatch<SetStateAction<GuestTexts>>;
}

function GuestForm({ spaceId, line, typed, setTyped }: GuestFormProps) {
  const { name, message } = typed;
  const [isSending, setSending] = useState(false);
  const [last, setLast] = useState<Outcome | null>(null);
  const lineId = line.space_folder_id;
  const outcome = last?.lineId === lineId ? last : null;

  async function send(event: SubmitEvent) {
    event.preventDefault();
    const body = message.trim();
    if (!body || isSending) return;
    setSending(true);
    setLast(null);
    try {
      await apiSendGuestQueueMessage(spaceId, lineId, {
        body,
        display_name: name.trim() || undefined,
        visitor_id: guestVisitorId(spaceId),
      });
      // What was typed meanwhile is another message.
      setTyped((now) => (now.message.trim() === body ? { ...now, message: "" } : now));
      setLast({ lineId, notice: "Сообщение отправлено. Команда увидит его в клиентской очереди." });
    } catch (error) {
      setLast({ lineId, error: describeFailure(error, "Не удалось отправить сообщение.") });
    } finally {
      setSending(false);
    }
  }

  return (
    <Card className="serviceRequestForm" aria-label={line.title}>
      <form onSubmit={(event) => void send(event)}>
        <div className="serviceIntro">
          <h3>{line.title}</h3>
          {line.description && <p>{line.description}</p>}
        </div>
        <TextField
          label="Ваше имя"
          placeholder="Как к вам обращаться"
          autoComplete="name"
          value={name}
          onChange={(event) => setTyped({ ...typed, name: event.target.value })}
        />
        <TextAreaField
          label="Сообщение"
          rows={4}
          placeholder="Опишите вопрос"
          value={message}
          onChange={(event) => setTyped({ ...typed, lineId, message: event.target.value })}
        />
        {line.call_enabled && (
          <p className="fieldHint">Звонки в очередь появятся после подключения голосового входа.</p>
        )}
        {outcome?.notice && <Banner>{outcome.notice}</Banner>}
        {outcome?.error && <Banner variant="danger">{outcome.error}</Banner>}
        <div>
          <Button type="submit" variant="primary" busy={isSending} disabled={!message.trim()}>
            Отправить
          </Button>
        </div>
      </form>
    </Card>
  );
}
