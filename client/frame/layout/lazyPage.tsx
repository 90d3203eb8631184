import type { ComponentType, FunctionComponent } from "react";
import { Spinner } from "../../look/status/Spinner.tsx";
import { lazyCode } from "./lazyView.tsx";

/** For `DetailsPage.Page`. The details pane catches its failure, and offers the way back. */
export function lazyPage<Props extends object>(load: () => Promise<ComponentType<Props>>): FunctionComponent<Props> {
  return lazyCode(
    load,
    <div className="editPaneWaiting">
      <Spinner label="Загрузка" />
    </div>,
  ).View;
}
