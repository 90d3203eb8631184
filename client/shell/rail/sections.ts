import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import type { Glyph } from "../../look/icons/glyph.tsx";
import { ChannelGlyph, ChatGlyph, PersonCircleGlyph, PhoneGlyph, ThreadGlyph } from "../../look/icons/glyphs.ts";
import type { SidebarFilter } from "../../frame/navigation/navigationState.ts";

interface RailSection {
  filter: SidebarFilter;
  label: string;
  /** Under the icon of the compact rail, when the label is too long. */
  caption?: string;
  icon: Glyph;
}

const CHANNEL_SECTIONS: RailSection[] = [
  { filter: "threads", label: "Треды", icon: ThreadGlyph },
  { filter: "channel", label: "Каналы", icon: ChannelGlyph },
];

export const RAIL_SECTIONS: readonly RailSection[] = [
  { filter: "all", label: "Все чаты", caption: "Чаты", icon: ChatGlyph },
  { filter: "calls", label: "Звонки", icon: PhoneGlyph },
  { filter: "dm", label: "Личные", icon: PersonCircleGlyph },
  ...(CHANNELS_ENABLED ? CHANNEL_SECTIONS : []),
];
