import { apiGetRoomDeviceCapabilities, apiListSpaceRooms } from "../../core/endpoints/rooms.ts";
import { RoomGlyph } from "../../look/icons/glyphs.ts";
import type { SpaceTab } from "../../spaces/page/SpaceTab.ts";
import { SpaceRoomsSection } from "./SpaceRoomsSection.tsx";

export const roomsTab: SpaceTab = {
  id: "rooms",
  label: "Переговорные",
  menuIcon: RoomGlyph,
  standsAlone: true,
  isOffered: ({ isManager }) => isManager,
  /** A server that takes no new computers may still hold rooms, whose computers can be turned away. */
  async isAvailable(accessToken, spaceId) {
    const { enabled } = await apiGetRoomDeviceCapabilities();
    return enabled === true || ((await apiListSpaceRooms(accessToken, spaceId)).rooms ?? []).length > 0;
  },
  Section: SpaceRoomsSection,
};
