import { Component, type ReactNode } from "react";
import { Button, TextButton } from "../../look/controls/Button.tsx";
import { AlertGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { MISSING_CODE_ADVICE } from "../../runtime/later.ts";
import "./FailureBoundary.css";

/** What stands in the place of a view that failed. `retry` mounts the view anew. */
export type FailureView = (retry: () => void) => ReactNode;

interface FailureBoundaryProps {
  failure?: FailureView;
  /** Another value gives the children another try. */
  resetKey?: unknown;
  onFailure?: () => void;
  children: ReactNode;
}

interface FailureBoundaryState {
  failed: boolean;
  resetKey: unknown;
}

/** A view that throws, or whose code could not be fetched, fails alone and leaves a way out. */
export class FailureBoundary extends Component<FailureBoundaryProps, FailureBoundaryState> {
  override state = { failed: false, resetKey: this.props.resetKey };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  static getDerivedStateFromProps({ resetKey }: FailureBoundaryProps, state: FailureBoundaryState) {
    return Object.is(resetKey, state.resetKey) ? null : { failed: false, resetKey };
  }

  override componentDidCatch() {
    this.props.onFailure?.();
  }

  override render() {
    const { failure = pageFailure, children } = this.props;
    return this.state.failed ? failure(() => this.setState({ failed: false })) : children;
  }
}

/** For a view that fills the window or one of its regions. */
export const pageFailure: FailureView = (retry) => <PageFailure onRetry={retry} />;

/** For a view that is part of a page, a dialog or a message. */
export const lineFailure: FailureView = (retry) => (
  <Banner variant="warning" action={<TextButton onClick={retry}>Повторить</TextButton>}>
    Не удалось показать. {MISSING_CODE_ADVICE}
  </Banner>
);

/** Another try fetches the same file, which a new version on the server may have replaced. */
export function PageFailure({ onRetry, children }: { onRetry: () => void; children?: ReactNode }) {
  return (
    <EmptyState className="pageFailure" icon={AlertGlyph} title="Не удалось открыть экран" text={MISSING_CODE_ADVICE}>
      <Button onClick={onRetry}>Повторить</Button>
      {children}
      <Button variant="quiet" onClick={() => location.reload()}>
        Обновить страницу
      </Button>
    </EmptyState>
  );
}
