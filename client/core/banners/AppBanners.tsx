import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type RefObject } from "react";
import { createPortal } from "react-dom";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CloseGlyph } from "../../look/icons/glyphs.ts";
import { useFrontDialog } from "../../look/overlays/useFrontDialog.ts";
import { useFullScreenElement } from "../../look/overlays/useFullScreenElement.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { speak } from "../../look/status/speak.ts";
import { Toast } from "../../look/status/Toast.tsx";
import "./AppBanners.css";

export interface Notice {
  id: number;
  text: string;
}

interface AppBannersProps {
  /** Empty for none. */
  error: string;
  onDismissError: () => void;
  notice: Notice | null | undefined;
  onDismissNotice: (id: number) => void;
}

const NOTICE_DISMISS_MS = 5000;

/** An error stays until it is closed; a notice goes by itself, but waits while someone is reading it. */
export function AppBanners({ error, onDismissError, notice, onDismissNotice }: AppBannersProps) {
  const fullScreen = useFullScreenElement();
  const target = useFrontDialog() ?? fullScreen ?? document.body;
  // Kept up here: a new target mounts the banner anew, which ends a hold but must not grant new time.
  const timeLeft = useRef<{ id: number; ms: number }>(null);
  const box = useRef<HTMLDivElement>(null);

  // Shown anew for every message, which lifts it above a modal dialog that has opened in the meantime.
  useLayoutEffect(() => {
    // A dialog that closes with this very drawing has taken it along, and the next one stands elsewhere.
    if (!box.current?.isConnected) return;
    box.current.togglePopover(false);
    box.current.togglePopover(true);
  }, [error, notice?.id, target]);
  useEffect(() => {
    if (notice) speak(notice.text);
  }, [notice]);

  if (!error && !notice) return null;

  return createPortal(
    <div ref={box} popover="manual" className="messagesAbove appBanners" data-call-feedback>
      {error && (
        <Banner
          variant="danger"
          action={<IconButton icon={CloseGlyph} label="Закрыть ошибку" size="small" onClick={() => onDismissError()} />}
        >
          {error}
        </Banner>
      )}
      {notice && <NoticeToast key={notice.id} notice={notice} timeLeftRef={timeLeft} onDismiss={onDismissNotice} />}
    </div>,
    target,
  );
}

interface NoticeToastProps {
  notice: Notice;
  timeLeftRef: RefObject<{ id: number; ms: number } | null>;
  onDismiss: (id: number) => void;
}

function NoticeToast({ notice: { id, text }, timeLeftRef, onDismiss }: NoticeToastProps) {
  const [hovered, setHovered] = useState(false);
  const [focused, setFocused] = useState(false);
  const held = hovered || focused;
  const expire = useEffectEvent(() => onDismiss(id));

  useEffect(() => {
    if (held) return;
    const ms = timeLeftRef.current?.id === id ? timeLeftRef.current.ms : NOTICE_DISMISS_MS;
    const startedAt = performance.now();
    const timer = setTimeout(() => expire(), ms);
    return () => {
      clearTimeout(timer);
      timeLeftRef.current = { id, ms: Math.max(ms - (performance.now() - startedAt), 0) };
    };
  }, [id, held, timeLeftRef]);

  return (
    <Toast
      action={<IconButton icon={CloseGlyph} label="Закрыть уведомление" size="small" onClick={() => onDismiss(id)} />}
      onPointerEnter={(event) => event.pointerType !== "touch" && setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      onFocus={() => setFocused(true)}
      onBlur={(event) => setFocused(event.currentTarget.contains(event.relatedTarget))}
    >
      {text}
    </Toast>
  );
}
