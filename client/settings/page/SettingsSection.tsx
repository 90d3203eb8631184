import { type ReactNode, useId } from "react";
import { Card } from "../../look/surfaces/Card.tsx";
import "./SettingsSection.css";

interface SettingsSectionProps {
  title: string;
  hint?: string;
  /** Its children are list rows, which reach closer to the card's edge than text does. */
  list?: boolean;
  children?: ReactNode;
}

export function SettingsSection({ title, hint, list, children }: SettingsSectionProps) {
  const titleId = useId();
  return (
    <Card className="settingsCard" aria-labelledby={titleId}>
      <SettingsHeading id={titleId} title={title} hint={hint} />
      {list ? <div className="settingsRows">{children}</div> : children}
    </Card>
  );
}

/** Also for a further subject inside a section. */
export function SettingsHeading({ id, title, hint }: { id?: string; title: string; hint?: string }) {
  return (
    <div className="settingsHeading">
      <h3 id={id}>{title}</h3>
      {hint && <p>{hint}</p>}
    </div>
  );
}

/** Says what is going on from the card's corner, so that nothing moves. Always there, or it would not be spoken. */
export function SettingsProgress({ text }: { text: string | false }) {
  return (
    <span className="settingsProgress" role="status">
      {text}
    </span>
  );
}
