import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { useDownload } from "../../../content/viewer/useDownload.ts";
import { ViewerFrame } from "../../../content/viewer/ViewerFrame.tsx";
import { Button } from "../../../look/controls/Button.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { PillSelect } from "../../../look/controls/PillSelect.tsx";
import {
  ArrowLeftGlyph,
  ArrowRightGlyph,
  ChatGlyph,
  CloseGlyph,
  DocumentGlyph,
  DownloadGlyph,
  SpeechGlyph,
} from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import type { Attachment } from "../../../records/message.ts";
import type { MeetingRecap } from "../../../records/recap.ts";
import type { FoundUser } from "../../../records/search.ts";
import { RecapPlayback } from "../player/RecapPlayback.tsx";
import { RecapMark } from "../RecapMark.tsx";
import { RecapNotes } from "./RecapNotes.tsx";
import { RecapTranscript } from "./RecapTranscript.tsx";
import { RecapView } from "./RecapView.ts";
import "./MeetingRecapViewer.css";

export interface RecapViewerProps {
  doc: MeetingRecap;
  /** The Markdown file that the recap belongs to. */
  attachment: Attachment;
  assetToken: string;
  onClose(): void;
  onMarkdownOpen?(): void;
  onGoToMessage?(): void;
  onOpenProfile(person: FoundUser): void;
}

/** Mount it anew for another revision of the recap. */
export function MeetingRecapViewer({ doc, attachment, assetToken, onClose, onOpenProfile, ...ways }: RecapViewerProps) {
  const [view] = useState(() => new RecapView(doc));
  const transcriptOpen = useStore(view.store, (state) => state.transcriptOpen);
  useEffect(() => view.listen(), [view]);
  return (
    <ViewerFrame
      label="Итоги встречи"
      className="recapViewer"
      onClose={onClose}
      onEscape={() => view.stepBack() || onClose()}
    >
      <RecapHeader doc={doc} attachment={attachment} assetToken={assetToken} onClose={onClose} {...ways} />
      <RecapNavigation view={view} />
      <div className="recapWork">
        <RecapNotes view={view} assetToken={assetToken} onOpenProfile={onOpenProfile} />
        {transcriptOpen && <RecapTranscript view={view} attachmentId={attachment.id} />}
      </div>
      {view.hasMedia && <RecapPlayback view={view} assetToken={assetToken} />}
    </ViewerFrame>
  );
}

function RecapHeader({
  doc,
  attachment,
  assetToken,
  onClose,
  onMarkdownOpen,
  onGoToMessage,
}: Omit<RecapViewerProps, "onOpenProfile">) {
  const download = useDownload(attachment, assetToken);
  return (
    <>
      <header className="recapHeader">
        <RecapMark title={doc.title} />
        <strong title={doc.title}>{doc.title}</strong>
        <div>
          {onMarkdownOpen && (
            <Button variant="quiet" icon={DocumentGlyph} aria-label="Просмотр Markdown" onClick={onMarkdownOpen}>
              Markdown
            </Button>
          )}
          <Button variant="quiet" icon={DownloadGlyph} busy={download.busy} onClick={download.start}>
            Скачать Markdown
          </Button>
          {onGoToMessage && (
            <Button variant="quiet" icon={ChatGlyph} onClick={onGoToMessage}>
              Перейти к сообщению
            </Button>
          )}
        </div>
        <Button variant="quiet" icon={CloseGlyph} onClick={onClose}>
          Закрыть
        </Button>
      </header>
      {download.error && <Banner variant="danger">{download.error}</Banner>}
    </>
  );
}

function RecapNavigation({ view }: { view: RecapView }) {
  const { topics } = view.doc.recap;
  const topicId = useStore(view.store, (state) => state.topicId);
  const transcriptOpen = useStore(view.store, (state) => state.transcriptOpen);
  const position = topics.findIndex(({ id }) => id === topicId);
  const previous = topics[position - 1];
  const next = topics[position + 1];

  function toggleTranscript() {
    if (transcriptOpen) return view.closeTranscript();
    const { turnId } = view.store.getState();
    view.openTranscript(turnId || (view.doc.turns[0]?.id ?? ""));
  }

  return (
    <nav className="recapNavigation" aria-label="Темы встречи">
      <button type="button" className="tab" aria-pressed={!topicId} onClick={() => view.selectTopic("")}>
        Обзор
      </button>
      {topics.length > 0 && (
        <>
          <PillSelect
            label="Перейти к теме"
            hideLabel
            value={topicId}
            onChange={({ target }) => view.selectTopic(target.value)}
          >
            <option value="">Выбрать тему</option>
            {topics.map(({ id, title }) => (
              <option key={id} value={id}>
                {title}
              </option>
            ))}
          </PillSelect>
          <IconButton
            icon={ArrowLeftGlyph}
            size="small"
            label="Предыдущая тема"
            disabled={!previous}
            onClick={() => previous && view.selectTopic(previous.id)}
          />
          <IconButton
            icon={ArrowRightGlyph}
            size="small"
            label="Следующая тема"
            disabled={!next}
            onClick={() => next && view.selectTopic(next.id)}
          />
        </>
      )}
      <button type="button" className="tab" aria-expanded={transcriptOpen} onClick={toggleTranscript}>
        <SpeechGlyph size="small" />
        Расшифровка
      </button>
    </nav>
  );
}
