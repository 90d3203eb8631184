import type { StickerPack, StickerScope } from "../../records/stickerPack.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { buildLargeEmojiPacks } from "./largeEmoji.ts";

export interface RunningImport {
  /** As it was typed. */
  readonly packRef: string;
  readonly scope: StickerScope;
  readonly startedAt: number;
}

export interface StickerPickerState {
  mode: "emoji" | "sticker";
  packs: readonly StickerPack[];
  /** Those to which the user may add packs. */
  manageableSpaces: readonly { id: string; title: string }[];
  selectedPackId: string;
  stickerQuery: string;
  isCatalogOpen: boolean;
  catalogQuery: string;
  importField: string;
  runningImport: RunningImport | null;
  isRemoving: boolean;
  isSpaceBusy: boolean;
  /** What has failed last. */
  message: string;
}

const defaultStickerPacks = buildLargeEmojiPacks();

/** Outlives the popover: an import goes on while it is closed. */
export const stickerPicker = defineSlice<StickerPickerState>("stickerPicker", "account", () => ({
  mode: "emoji",
  packs: defaultStickerPacks,
  manageableSpaces: [],
  selectedPackId: "",
  stickerQuery: "",
  isCatalogOpen: false,
  catalogQuery: "",
  importField: "",
  runningImport: null,
  isRemoving: false,
  isSpaceBusy: false,
  message: "",
}));

export function selectedPackOf({ packs, selectedPackId }: StickerPickerState): StickerPack | undefined {
  return packs.find(({ id }) => id === selectedPackId) ?? packs[0];
}

export function choosePickerMode(app: AppRuntime, mode: StickerPickerState["mode"]): void {
  app.slice(stickerPicker).set({ mode });
}
