import { Component, type ReactNode } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { AlertGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";

interface FailureBoundaryProps {
  /** For a part of the window that can be left without a reload, which needs the network. */
  onBack?: () => void;
  children: ReactNode;
}

/** A view that throws, or whose code could not be fetched, leaves a way out instead of a blank window. */
export class FailureBoundary extends Component<FailureBoundaryProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return (
      <EmptyState icon={AlertGlyph} title="Не удалось открыть экран" text="Проверьте соединение и обновите страницу.">
        <Button onClick={() => location.reload()}>Обновить</Button>
        {this.props.onBack && (
          <Button variant="quiet" onClick={this.props.onBack}>
            Назад к чату
          </Button>
        )}
      </EmptyState>
    );
  }
}
