import type { ReactNode } from "react";
import { AlertGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";

interface NoticeProps {
  title: string;
  detail: string;
  busy?: boolean;
  children?: ReactNode;
}

export function SecurePreviewNotice({ title, detail, busy, children }: NoticeProps) {
  return (
    <EmptyState
      className="securePreviewNotice"
      role={busy ? "status" : "alert"}
      aria-live="polite"
      icon={busy ? undefined : AlertGlyph}
      title={title}
      text={detail}
    >
      {busy ? <Spinner /> : children}
    </EmptyState>
  );
}
