import { downloadBlob } from "../../content/downloads/downloads.ts";
import { apiGetConferenceCalendar } from "../../core/endpoints/conferencePlanning.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { Button } from "../../look/controls/Button.tsx";
import { CalendarGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import type { Conference } from "../../records/conference.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import "../meetingParts.css";
import "./invitations.css";

const FAILED = "Не удалось скачать календарь. Повторите попытку.";

export function ConferenceCalendarDownload({ conference }: { conference: Conference }) {
  const app = useApp();
  const guestToken = conference.planning?.invited ? undefined : conference.join_link_token;
  const { saving, error, run } = useFormRequest(FAILED);

  async function download() {
    const login = currentLogin(app);
    if (!login) return;
    const { content } = await apiGetConferenceCalendar(login.accessToken, conference.id, guestToken);
    if (login.isCurrent()) {
      downloadBlob(new Blob([content], { type: "text/calendar;charset=utf-8" }), "conference.ics");
    }
  }

  return (
    <section className="card meetingCard calendarCard" aria-label="Календарь">
      <Button size="small" icon={CalendarGlyph} busy={saving} onClick={() => void run(download)}>
        {saving ? "Подготовка…" : "Скачать .ics"}
      </Button>
      <p>Файл добавит встречи в ваш календарь. Последующие изменения в файле не обновляются.</p>
      {error && <Banner variant="danger">{FAILED}</Banner>}
    </section>
  );
}
