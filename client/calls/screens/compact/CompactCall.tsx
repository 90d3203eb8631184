import type { ReactNode } from "react";
import { Button } from "../../../look/controls/Button.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { useUnavailable } from "../../../look/controls/useUnavailable.ts";
import type { Glyph } from "../../../look/icons/glyph.tsx";
import { ArrowUpRightGlyph, CloseGlyph, ScreenGlyph } from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { Spinner } from "../../../look/status/Spinner.tsx";
import { CompactFailure } from "./CompactFailure.tsx";
import "./CompactCall.css";

interface CompactCallProps {
  title: string;
  subtitle: ReactNode;
  hideLabel: string;
  onReturn(): void;
  onHide(): void;
  notice: ReactNode;
  failure?: string;
  controls: ReactNode;
  /** One tile. */
  children: ReactNode;
}

interface CompactControlProps {
  icon: Glyph;
  /** The tooltip, and the accessible name unless there is a text. */
  label: string;
  text?: string;
  look?: "on" | "off" | "answer" | "answerFirst" | "leave";
  /** It stays pressable: a second press takes back what is under way. */
  busy?: boolean;
  disabled?: boolean;
  onClick(): void;
}

interface ShareNoticeProps {
  /** For a small window, which has no other sign of it. */
  isSharing: boolean;
  isRecovering: boolean;
  isStopped: boolean;
  resumeText: string;
  onResume(): void;
}

/** A call that fills a small window of its own: the desktop's compact one, or the browser's picture-in-picture. */
export function CompactCall(props: CompactCallProps) {
  return (
    <main className="compactCall">
      <header>
        <hgroup>
          <h1>{props.title}</h1>
          <p>{props.subtitle}</p>
        </hgroup>
        <Button
          size="small"
          icon={ArrowUpRightGlyph}
          aria-label="Вернуться к звонку"
          title="Вернуться к звонку"
          onClick={props.onReturn}
        >
          К звонку
        </Button>
        <IconButton size="small" icon={CloseGlyph} label={props.hideLabel} onClick={props.onHide} />
      </header>
      {props.notice}
      <CompactFailure sentence={props.failure} />
      <section className="compactCallStage" aria-label="Видео звонка">
        {props.children}
      </section>
      <div className="compactCallControls" role="group" aria-label="Управление звонком">
        {props.controls}
      </div>
    </main>
  );
}

export function CompactControl({ icon: Icon, label, text, look, busy, disabled, onClick }: CompactControlProps) {
  return (
    <button
      type="button"
      className="compactCallControl"
      data-look={look}
      title={label}
      aria-label={text ? undefined : label}
      aria-busy={busy || undefined}
      onClick={onClick}
      {...useUnavailable(disabled, {})}
    >
      {busy ? <Spinner /> : <Icon />}
      {text}
    </button>
  );
}

export function CompactShareNotice({ isSharing, isRecovering, isStopped, resumeText, onResume }: ShareNoticeProps) {
  if (isRecovering) return <Banner icon={ScreenGlyph}>Восстанавливаем показ экрана…</Banner>;
  if (!isStopped) return isSharing && <Banner icon={ScreenGlyph}>Вы показываете экран</Banner>;
  return (
    <button type="button" className="banner banner-warning" onClick={onResume}>
      <ScreenGlyph size="small" />
      <span>{resumeText}</span>
    </button>
  );
}
