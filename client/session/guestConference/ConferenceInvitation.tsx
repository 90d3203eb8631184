import { type ReactNode, useId } from "react";
import { absoluteApiUrl } from "../../core/media/mediaUrl.ts";
import {
  CalendarGlyph,
  ClockGlyph,
  LockGlyph,
  PersonGlyph,
  ShieldGlyph,
  SpaceGlyph,
  VideoCameraGlyph,
} from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import type { Conference } from "../../records/conference.ts";
import { personName } from "../../records/user.ts";

const STATUS_LABELS: Record<string, string | undefined> = {
  ongoing: "Идёт сейчас",
  finished: "Завершена",
  ending: "Завершается",
  cancelled: "Отменена",
};

const startFormat = new Intl.DateTimeFormat("ru", {
  day: "numeric",
  month: "long",
  hour: "2-digit",
  minute: "2-digit",
});

export function ConferenceInvitation({ conference, error }: { conference: Conference | null; error: string }) {
  const titleId = useId();
  return (
    <section className="invitation" aria-labelledby={titleId}>
      <p className="invitationEyebrow">
        <span className="invitationEyebrowMark">
          <VideoCameraGlyph />
        </span>
        Приглашение в конференцию
      </p>
      <h1 id={titleId}>{conference?.title || (error ? "Ссылка недоступна" : "Загружаем приглашение")}</h1>
      {conference && <ConferenceFacts conference={conference} />}
      {error && <Banner variant="danger">{error}</Banner>}
      {!conference && !error && <p role="status">Получаем информацию о встрече…</p>}
    </section>
  );
}

function ConferenceFacts({ conference }: { conference: Conference }) {
  const { status, creator, planned_duration_minutes: minutes } = conference;
  const start = Date.parse(conference.planned_start_at ?? "");
  const organiser = personName(creator);
  const description = conference.description?.trim();
  const space = conference.space_title?.trim();
  const spaceImage = absoluteApiUrl(conference.space_avatar_url?.trim());
  return (
    <>
      <div className="invitationChips">
        <Chip variant={status === "ongoing" ? "accent" : undefined}>
          {STATUS_LABELS[status ?? ""] ?? "Запланирована"}
        </Chip>
        {Number(minutes) > 0 && <Chip icon={ClockGlyph}>{minutes} мин</Chip>}
      </div>
      {description && <p className="invitationDescription">{description}</p>}
      <dl className="invitationFacts">
        {Number.isFinite(start) && <Fact icon={<CalendarGlyph />} name="Начало" value={startFormat.format(start)} />}
        {organiser && <Fact icon={<PersonGlyph />} name="Организатор" value={organiser} />}
        {space && (
          <Fact
            icon={spaceImage ? <img src={spaceImage} alt="" /> : <SpaceGlyph />}
            name="Пространство"
            value={space}
          />
        )}
      </dl>
      <ul className="invitationAccess">
        <li>
          <ShieldGlyph size="small" />
          {conference.join_policy === "approval_required"
            ? "Внешних участников допускает организатор."
            : "Можно присоединиться по приглашению."}
        </li>
        {conference.password_required && (
          <li>
            <LockGlyph size="small" />
            Для входа потребуется пароль конференции.
          </li>
        )}
      </ul>
    </>
  );
}

function Fact({ icon, name, value }: { icon: ReactNode; name: string; value: string }) {
  return (
    <div>
      <dt>
        <span className="invitationFactIcon">{icon}</span>
        {name}
      </dt>
      <dd>{value}</dd>
    </div>
  );
}
