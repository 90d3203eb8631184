import { useState } from "react";
import type { AttachmentCardProps } from "../../content/viewer/attachmentViews.ts";
import { apiRetryRecap } from "../../core/endpoints/attachments.ts";
import { Button } from "../../look/controls/Button.tsx";
import { RefreshGlyph } from "../../look/icons/glyphs.ts";
import type { MeetingRecap } from "../../records/recap.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import { openRecapProfile } from "./openRecapProfile.ts";
import { isSummaryUnderWay, useRecapDocument, type RecapReading } from "./recapDocuments.ts";
import { RecapMark } from "./RecapMark.tsx";
import { RecapParticipantsList } from "./RecapParticipantsList.tsx";
import { formatRecapDate, NO_SUMMARY_TEXT, recapCompletenessNotice } from "./recapTexts.ts";
import "./RecapChatCard.css";

/** Draws the ordinary card for a Markdown file that is no recap, and until that is known. */
export function RecapChatCard({
  attachment,
  sourceRevision,
  assetToken,
  onOpen,
  onOpenPlain,
  children,
}: AttachmentCardProps) {
  const app = useApp();
  const { doc, settled, readAnew } = useRecapDocument(attachment.id, sourceRevision);
  if (!doc) return children;
  const notice = recapCompletenessNotice(doc);
  return (
    <article className="recapChatCard" aria-label={`Итоги встречи: ${doc.title}`}>
      <header>
        <RecapMark title={doc.title} />
        <div>
          <h2>{doc.title}</h2>
          <time dateTime={doc.date}>{formatRecapDate(doc.date)}</time>
        </div>
      </header>
      <section className="recapOverview" aria-label="Обзор встречи">
        <h3>Обзор</h3>
        <p>{doc.recap.overview || NO_SUMMARY_TEXT}</p>
        {notice && <small>{notice}</small>}
      </section>
      <SummaryRetry doc={doc} settled={settled} attachmentId={attachment.id} onEnd={readAnew} />
      <RecapParticipantsList
        doc={doc}
        assetToken={assetToken}
        onOpenProfile={(person) => openRecapProfile(app, person)}
      />
      <footer>
        <Button onClick={onOpen}>Открыть расшифровку</Button>
        <Button variant="quiet" onClick={onOpenPlain}>
          Просмотр Markdown
        </Button>
      </footer>
    </article>
  );
}

interface SummaryRetryProps extends Pick<RecapReading, "settled"> {
  doc: MeetingRecap;
  attachmentId: string;
  onEnd(): void;
}

/** What becomes of a summary that is missing or has gaps. */
function SummaryRetry({ doc, settled, attachmentId, onEnd }: SummaryRetryProps) {
  const app = useApp();
  const [state, setState] = useState<"idle" | "starting" | "failed">("idle");
  const { overview, topics, incomplete } = doc.recap;
  if (!incomplete && (overview || topics.length > 0)) return null;

  async function retry() {
    const login = currentLogin(app);
    if (!login || state === "starting" || !settled) return;
    setState("starting");
    try {
      await apiRetryRecap(login.accessToken, attachmentId);
      setState("idle");
    } catch (error) {
      console.warn("[recap] the summary was not started again", error);
      setState("failed");
    }
    onEnd();
  }

  const starting = state === "starting" || !settled;
  return (
    <div className="recapRetry">
      {doc.summary_next_retry_at && <small>Следующая попытка: {formatRecapDate(doc.summary_next_retry_at)}</small>}
      {doc.summary_retry_available ? (
        <Button size="small" icon={RefreshGlyph} busy={starting} onClick={() => void retry()}>
          {starting ? "Запуск…" : "Повторить сводку"}
        </Button>
      ) : (
        isSummaryUnderWay(doc) && <small role="status">Сводка готовится…</small>
      )}
      {state === "failed" && <small role="alert">Не удалось запустить сводку. Попробуйте ещё раз.</small>}
    </div>
  );
}
