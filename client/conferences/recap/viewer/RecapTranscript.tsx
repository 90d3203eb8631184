import { useState } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { copyTextToClipboard } from "../../../core/desktop/clipboard.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { PillSelect } from "../../../look/controls/PillSelect.tsx";
import { SearchField } from "../../../look/controls/SearchField.tsx";
import { ArrowLeftGlyph, CheckGlyph, LinkGlyph } from "../../../look/icons/glyphs.ts";
import { recapTurnLink } from "../recapLinks.ts";
import { formatMinutesSeconds } from "../recapTexts.ts";
import { RecapTurns } from "./RecapTurns.tsx";
import type { RecapView } from "./RecapView.ts";
import "./RecapTranscript.css";

export function RecapTranscript({ view, attachmentId }: { view: RecapView; attachmentId: string }) {
  const following = useStore(view.store, (state) => state.following);
  return (
    <section className="recapTranscript canvas" aria-label="Расшифровка">
      <TranscriptHeader view={view} attachmentId={attachmentId} />
      <TranscriptSources view={view} />
      <TranscriptFilter view={view} />
      <RecapTurns view={view} />
      <footer>
        <span>Исходный текст</span>
        {view.hasMedia && (
          <button type="button" className="tab" aria-pressed={following} onClick={() => view.setFollowing(!following)}>
            {following && <CheckGlyph size="small" />}
            {following ? "Следование включено" : "Следовать за записью"}
          </button>
        )}
      </footer>
    </section>
  );
}

function TranscriptHeader({ view, attachmentId }: { view: RecapView; attachmentId: string }) {
  const link = useStore(view.store, ({ turnId }) => recapTurnLink(attachmentId, view.doc.revision, turnId));
  const [copied, setCopied] = useState({ link: "", text: "" });

  async function copy() {
    const { ok } = await copyTextToClipboard(link);
    setCopied({ link, text: ok ? "Ссылка скопирована" : "Не удалось скопировать ссылку" });
  }

  return (
    <>
      <header>
        <Button variant="quiet" size="small" icon={ArrowLeftGlyph} onClick={() => view.closeTranscript()}>
          К итогам
        </Button>
        <h2>Расшифровка</h2>
        <Button variant="quiet" size="small" icon={LinkGlyph} disabled={!link} onClick={() => void copy()}>
          Ссылка
        </Button>
      </header>
      <p className="transcriptStatus" role="status">
        {copied.link === link && copied.text}
      </p>
    </>
  );
}

/** The places that the followed item rests on, when there are several. */
function TranscriptSources({ view }: { view: RecapView }) {
  const turnId = useStore(view.store, (state) => state.turnId);
  const sourceIds = useStore(view.store, (state) => state.sourceIds);
  const sources = sourceIds.flatMap((id) => view.index.turn(id) ?? []);
  if (sources.length < 2) return null;
  return (
    <p className="transcriptSources">
      Источники:
      {sources.map(({ id, start_seconds }) => (
        <button
          key={id}
          type="button"
          className="timeLink"
          aria-pressed={id === turnId}
          onClick={() => view.selectSource(id)}
        >
          {start_seconds === undefined ? "Текст" : formatMinutesSeconds(start_seconds)}
        </button>
      ))}
    </p>
  );
}

function TranscriptFilter({ view }: { view: RecapView }) {
  const { query, speaker } = useStore(
    view.store,
    useShallow((state) => ({ query: state.query, speaker: state.speaker })),
  );
  const [speakers] = useState(() => [...new Set(view.doc.turns.map((turn) => turn.speaker))].filter(Boolean));
  return (
    <div className="transcriptFilter">
      <SearchField
        label="Поиск по расшифровке"
        placeholder="Поиск по расшифровке"
        value={query}
        onChange={(text) => view.filterTranscript({ query: text })}
      />
      <PillSelect
        label="Говорящий"
        hideLabel
        value={speaker}
        onChange={({ target }) => view.filterTranscript({ speaker: target.value })}
      >
        <option value="">Все говорящие</option>
        {speakers.map((name) => (
          <option key={name}>{name}</option>
        ))}
      </PillSelect>
    </div>
  );
}
