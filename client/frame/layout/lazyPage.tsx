import type { ComponentType } from "react";
import { Spinner } from "../../look/status/Spinner.tsx";
import { lazyCode, type LazyView } from "./lazyView.tsx";

/** For `DetailsPage.Page`. The details pane catches its failure, and offers the way back. */
export function lazyPage<Props extends object>(load: () => Promise<ComponentType<Props>>): LazyView<Props> {
  const { View, preload } = lazyCode(
    load,
    <div className="detailsPageWaiting">
      <Spinner label="Загрузка" />
    </div>,
  );
  return Object.assign(View, { preload });
}
