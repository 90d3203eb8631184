import type { ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { IconButton } from "../controls/IconButton.tsx";
import { ArrowLeftGlyph } from "../icons/glyphs.ts";
import { usePageFocus } from "./usePageFocus.ts";
import "./kit.css";

interface AdminPageProps {
  /** The name of the region. */
  label: string;
  /** Escape, unless it was pressed in a field. Leave it out where leaving would lose typed text. */
  onEscape?: () => void;
  /** For tables, which need more room than text. */
  wide?: boolean;
  children: ReactNode;
}

interface PageHeadProps {
  title: ReactNode;
  subtitle?: ReactNode;
  picture?: ReactNode;
  backLabel?: string;
  onBack: () => void;
  /** The controls of the whole page. */
  children?: ReactNode;
}

interface PageSectionProps {
  title: ReactNode;
  hint?: ReactNode;
  /** Usually the button that creates. */
  action?: ReactNode;
  children?: ReactNode;
}

/** Fills the main panel, scrolls as a whole, and folds by its own width. */
export function AdminPage({ label, onEscape, wide, children }: AdminPageProps) {
  return (
    <section className="adminPage scrolls" aria-label={label} {...usePageFocus(onEscape)}>
      <div className={classNames("adminColumn", wide && "adminColumn-wide")}>{children}</div>
    </section>
  );
}

export function PageHead({ title, subtitle, picture, backLabel = "Назад", onBack, children }: PageHeadProps) {
  return (
    <header className="pageHead">
      <IconButton icon={ArrowLeftGlyph} label={backLabel} onClick={() => onBack()} />
      {picture}
      <div className="pageTitle">
        <h2>{title}</h2>
        {subtitle && <p>{subtitle}</p>}
      </div>
      {children && <div className="pageActions">{children}</div>}
    </header>
  );
}

/** Its name stands on the paper, its content lies in one card. */
export function PageSection({ title, hint, action, children }: PageSectionProps) {
  return (
    <section className="pageSection">
      <header className="sectionHead">
        <div>
          <h3>{title}</h3>
          {hint && <p>{hint}</p>}
        </div>
        {action}
      </header>
      {children}
    </section>
  );
}
