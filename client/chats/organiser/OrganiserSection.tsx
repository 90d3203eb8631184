import type { ReactNode } from "react";
import { Button, type ButtonProps } from "../../look/controls/Button.tsx";
import { Card } from "../../look/surfaces/Card.tsx";
import type { DeskState, EventRunDesk } from "./EventRunDesk.ts";

export interface DeskProps {
  desk: EventRunDesk;
  state: DeskState;
}

interface OrganiserSectionProps {
  title: string;
  actions: ReactNode;
  children: ReactNode;
}

export function OrganiserSection({ title, actions, children }: OrganiserSectionProps) {
  return (
    <Card className="organiserSection" aria-label={title}>
      <header>
        <h3>{title}</h3>
        <div className="organiserActions">{actions}</div>
      </header>
      {children}
    </Card>
  );
}

interface ActionButtonProps extends ButtonProps {
  state: DeskState;
  /** While this action runs, the button reads `busyLabel`. */
  action?: DeskState["busyAction"];
  busyLabel?: string;
  /** Its press waits while another recipient is being changed. */
  takesTurns?: boolean;
}

/** Takes no press without a run, or while any action runs. */
export function ActionButton({
  state,
  action,
  busyLabel,
  takesTurns,
  disabled,
  children,
  ...button
}: ActionButtonProps) {
  const isFree = state.busyAction === "" || (takesTurns && state.busyAction.startsWith("recipient:"));
  return (
    <Button size="small" disabled={disabled || !state.run || !isFree} {...button}>
      {state.busyAction === action ? busyLabel : children}
    </Button>
  );
}
