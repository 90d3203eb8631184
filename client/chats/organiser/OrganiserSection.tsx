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
}

/** Takes no press without a run, or while any action runs. */
export function ActionButton({ state, action, busyLabel, disabled, children, ...button }: ActionButtonProps) {
  return (
    <Button size="small" disabled={disabled || !state.run || state.busyAction !== ""} {...button}>
      {state.busyAction === action ? busyLabel : children}
    </Button>
  );
}
