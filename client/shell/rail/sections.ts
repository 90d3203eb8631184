import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import type { SidebarFilter } from "../../frame/navigation/navigationState.ts";
import type { Glyph } from "../../look/icons/glyph.tsx";
import { ChannelGlyph, ChatGlyph, PersonCircleGlyph, PhoneGlyph, ThreadGlyph } from "../../look/icons/glyphs.ts";

interface Section {
  readonly filter: SidebarFilter;
  /** In the rail, which leaves out a section without an icon. */
  readonly icon?: Glyph;
  readonly label: string;
  /** Under the icon of the compact rail, when the label is too long. */
  readonly caption?: string;
  /** Above the list of a phone, which leaves out a section without it. */
  readonly chip?: string;
  /** At the head of the sidebar, unless it is "Чаты". */
  readonly title?: string;
}

const CHANNEL_SECTIONS: readonly Section[] = [
  { filter: "threads", icon: ThreadGlyph, label: "Треды", chip: "Треды", title: "Треды" },
  { filter: "channel", icon: ChannelGlyph, label: "Каналы", chip: "Каналы", title: "Каналы" },
];

/** `sidebarFilterRules.ts` says which chats belong to a section. */
export const SECTIONS: readonly Section[] = [
  { filter: "all", icon: ChatGlyph, label: "Все чаты", caption: "Чаты", chip: "Все" },
  { filter: "calls", icon: PhoneGlyph, label: "Звонки", title: "Звонки" },
  { filter: "dm", icon: PersonCircleGlyph, label: "Личные", chip: "Личные" },
  { filter: "group", label: "Группы", chip: "Группы" },
  ...(CHANNELS_ENABLED ? CHANNEL_SECTIONS : []),
];
