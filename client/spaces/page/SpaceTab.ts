import type { ComponentType } from "react";
import type { Command } from "../../frame/Command.ts";
import type { Glyph } from "../../look/icons/glyph.tsx";
import type { SpaceSettingsTab } from "../../records/space.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import type { SpaceLoader } from "../spaceLoading.ts";
import type { SpaceFacts } from "./useSpaceFacts.ts";

export interface SpaceSectionProps extends SpaceFacts {
  /** To the tab from which the page's menu has led here. */
  onBack(): void;
}

interface SectionLoading {
  readonly run: SpaceLoader;
  readonly waitingText: string;
  readonly retryLabel: string;
  /** Whether an earlier load, or a change, has brought the data. Asked whenever this load gets on. */
  isHeld(app: AppRuntime, spaceId: string): boolean;
}

export interface SpaceTab {
  readonly id: SpaceSettingsTab;
  readonly label: string;
  /** For a section that is seldom needed: it has no place in the tab bar, and an item of the page's menu leads to it. */
  readonly menuIcon?: Glyph;
  /** Takes the place of the tab bar, and has its own way back. */
  readonly standsAlone?: boolean;
  isOffered?(facts: SpaceFacts): boolean;
  /** What the server has to say to that. It is asked only for those to whom the tab is offered. */
  isAvailable?(accessToken: string, spaceId: string): Promise<boolean>;
  /** Draws the number beside the label: "…" while it is not known. */
  readonly Count?: ComponentType<SpaceFacts>;
  /** Runs when the tab is first shown. The section is drawn once there is something to show. */
  readonly load?: SectionLoading;
  /** Keeps its state while another tab is shown; its effects stop meanwhile, and run again on return. */
  readonly Section: ComponentType<SpaceSectionProps>;
}

/** What a feature above adds to the page of a space. */
export interface SpaceParts {
  readonly tabs?: readonly SpaceTab[];
  /** The first items of the page's menu. */
  readonly commands?: readonly Command<SpaceFacts>[];
}

declare module "../../runtime/runtime.ts" {
  interface Feature {
    /** Loaded with the page of a space. */
    spaceParts?(): Promise<SpaceParts>;
  }
}
