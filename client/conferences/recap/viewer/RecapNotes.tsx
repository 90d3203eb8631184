import { memo } from "react";
import { Button } from "../../../look/controls/Button.tsx";
import { PlayGlyph } from "../../../look/icons/glyphs.ts";
import type { RecapItem, RecapTopic } from "../../../records/recap.ts";
import type { FoundUser } from "../../../records/search.ts";
import { RecapParticipantsList } from "../RecapParticipantsList.tsx";
import { formatMinutesSeconds, formatRecapDate, NO_SUMMARY_TEXT, recapCompletenessNotice } from "../recapTexts.ts";
import { topicElementId, type RecapView } from "./RecapView.ts";
import "./RecapNotes.css";

interface RecapNotesProps {
  view: RecapView;
  assetToken: string;
  onOpenProfile(person: FoundUser): void;
}

const MARKS: Readonly<Record<string, string>> = { decision: "✅", open_question: "❓", contradiction: "\u26A0\uFE0F" };

export const RecapNotes = memo(function RecapNotes({ view, assetToken, onOpenProfile }: RecapNotesProps) {
  const { doc, hasMedia } = view;
  const { overview, topics } = doc.recap;
  const notice = recapCompletenessNotice(doc);
  return (
    <div ref={view.notes} className="recapNotes scrolls" role="region" aria-label="Итоги" tabIndex={0}>
      <article>
        <h1>{doc.title}</h1>
        <time dateTime={doc.date}>{formatRecapDate(doc.date)}</time>
        <RecapParticipantsList doc={doc} assetToken={assetToken} onOpenProfile={onOpenProfile} />
        {!hasMedia && <p className="recapAside">Запись недоступна. Доступна расшифровка.</p>}
        <h2>Обзор</h2>
        <p>{overview || (topics.length > 0 ? "Итоги приведены по темам ниже." : NO_SUMMARY_TEXT)}</p>
        {notice && (
          <p className="recapAside" role="status">
            {notice}
          </p>
        )}
        {topics.map((topic) => (
          <TopicSection key={topic.id} topic={topic} view={view} />
        ))}
        {doc.notices?.map((text) => (
          <p key={text} className="recapAside">
            {text}
          </p>
        ))}
      </article>
    </div>
  );
});

function TopicSection({ topic, view }: { topic: RecapTopic; view: RecapView }) {
  const steps = topic.items.filter(({ kind }) => kind === "action");
  const findings = topic.items.filter(({ kind }) => kind !== "action");
  return (
    <section id={topicElementId(topic.id)} className="card recapTopic">
      <h2 tabIndex={-1}>{topic.title}</h2>
      <TopicRanges topic={topic} view={view} />
      {findings.length > 0 && (
        <ul className="recapItems">
          {findings.map((item) => (
            <li key={item.id}>
              <p>
                {MARKS[item.kind]} {item.text}
              </p>
              <SourceButton item={item} view={view} />
            </li>
          ))}
        </ul>
      )}
      {steps.length > 0 && (
        <>
          <h3>Следующие шаги</h3>
          <ul className="recapItems">
            {steps.map((item) => (
              <li key={item.id}>
                <p>
                  <strong>{item.owner || "Ответственный не назван"}</strong> — {item.text}
                  <small>{[item.deadline || "Срок не назван", item.status].filter(Boolean).join(" · ")}</small>
                </p>
                <SourceButton item={item} view={view} />
              </li>
            ))}
          </ul>
        </>
      )}
    </section>
  );
}

function TopicRanges({ topic, view }: { topic: RecapTopic; view: RecapView }) {
  const turns = view.index.rangesOf(topic).flatMap(({ first }) => view.index.turn(first) ?? []);
  if (turns.length === 0) return null;
  return (
    <div className="recapRanges">
      {turns.map((turn, position) => {
        const start = turn.start_seconds === undefined ? "" : formatMinutesSeconds(turn.start_seconds);
        return (
          <p key={turn.id}>
            {position > 0 && "Вернулись к теме · "}
            {start && view.hasMedia && (
              <Button size="small" icon={PlayGlyph} onClick={() => view.listenFrom(turn)}>
                Слушать с {start}
              </Button>
            )}
            <Button size="small" variant="quiet" onClick={() => view.openTranscript(turn.id)}>
              Текст{start && ` с ${start}`}
            </Button>
          </p>
        );
      })}
    </div>
  );
}

function SourceButton({ item, view }: { item: RecapItem; view: RecapView }) {
  const [first, ...further] = item.turn_ids;
  const turn = view.index.turn(first);
  if (!turn) return <small className="recapUnlinked">Источник не привязан</small>;
  const time = turn.start_seconds === undefined ? "Источник" : formatMinutesSeconds(turn.start_seconds);
  const label = further.length > 0 ? `${time} +${further.length}` : time;
  return (
    <button
      type="button"
      className="timeLink"
      aria-label={`Источник: ${item.text} ${label}`}
      onClick={() => view.openTranscript(turn.id, item.turn_ids)}
    >
      {label}
    </button>
  );
}
