import type { ComponentType } from "react";
import type { SpaceSettingsTab } from "../../records/space.ts";
import type { SpaceLoader } from "../spaceLoading.ts";
import type { SpaceFacts } from "./useSpaceFacts.ts";

export interface SpaceTab {
  readonly id: SpaceSettingsTab;
  readonly label: string;
  isOffered?(facts: SpaceFacts): boolean;
  /** Draws the number beside the label: "…" while it is not known. */
  readonly Count: ComponentType<SpaceFacts>;
  /** Runs when the tab is first shown; the section is drawn once it has succeeded. */
  readonly load?: { readonly run: SpaceLoader; readonly waitingText: string; readonly retryLabel: string };
  /** Keeps its state while another tab is shown; its effects stop meanwhile, and run again on return. */
  readonly Section: ComponentType<SpaceFacts>;
}
