import type { ComponentType } from "react";
import type { RealtimeEvent } from "../records/realtimeEvent.ts";
import type { AuthSession } from "../records/session.ts";
import type { AppRuntime } from "../runtime/runtime.ts";
import type { DetailsPanel, DetailsPanelType } from "./navigation/navigationState.ts";
import type { RefreshKey } from "./realtime/realtimeLink.ts";

/** `session` is the one that the socket was opened with. Runs inside `app.quietly`. */
export type RealtimeEventHandler = (app: AppRuntime, event: RealtimeEvent, session: AuthSession) => void;

export interface DetailsPage<T extends DetailsPanelType> {
  /** Usually a `lazyPage`. */
  readonly Page: ComponentType<{ panel: DetailsPanel<T> }> & { preload?(): Promise<void> };
  /** A panel with another key is another page, mounted anew. Without it, every field of the panel counts. */
  keyOf?(panel: DetailsPanel<T>): string;
  /** Runs when the page is closed, not when another page replaces it. */
  onClose?(app: AppRuntime, panel: DetailsPanel<T>): void;
}

// What a feature can bring to the shell besides handlers and effects.
declare module "../runtime/runtime.ts" {
  interface Feature {
    /** By event type. Several features may listen to one type; they hear it in the order of the feature list. */
    readonly events?: Readonly<Record<string, RealtimeEventHandler>>;
    /** Reloads what missed events would have changed. Called after a reconnect and for every scheduled refresh. */
    catchUp?(app: AppRuntime, keys: ReadonlySet<RefreshKey>, signal: AbortSignal): Promise<unknown>;
    readonly detailsPages?: { readonly [T in DetailsPanelType]?: DetailsPage<T> };
    /** Always mounted above the signed-in shell, in the order of the feature list; each draws nothing while closed. */
    readonly dialogs?: readonly ComponentType[];
  }
}
