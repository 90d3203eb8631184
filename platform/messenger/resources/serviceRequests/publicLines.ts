import type { PublicServiceProfile } from "../../../../client/records/clientService.ts";
import type { FoundServiceSpace } from "../../../../client/records/search.ts";
import { photoAddress } from "../../accounts/photos.ts";
import { Refusal } from "../../http/replies.ts";
import type { Organisation, StoredSpace } from "../../organisation.ts";
import { searchForm } from "../../searchForm.ts";
import { lineTitle, publicLines, type QueueFolder } from "../clientService/storedQueue.ts";

export interface PublicLine {
  space: StoredSpace;
  line: QueueFolder;
}

/** A space whose lines are open to visitors. */
export function publicSpace({ spaces }: Organisation, spaceId: string): StoredSpace {
  const space = spaces.get(spaceId);
  if (!space) throw new Refusal(404, "public_profile_not_found", "Такой публичный профиль не найден.");
  if (space.publicServiceEnabled && !space.suspended) return space;
  throw new Refusal(403, "forbidden", "Публичный профиль клиентского сервиса пока недоступен.");
}

export function publicLine(space: StoredSpace, lineId: string): PublicLine {
  const line = publicLines(space).find(({ id }) => id === lineId);
  if (!line) throw new Refusal(404, "line_not_found", "Это направление закрыто. Выберите другое.");
  return { space, line };
}

export function profileRecord(space: StoredSpace): PublicServiceProfile {
  return {
    space_id: space.id,
    title: space.title,
    description: space.description,
    avatar_url: photoAddress("spaces", space),
    avatar_version: space.photoVersion,
    entries: publicLines(space).map((line) => ({
      space_folder_id: line.id,
      title: lineTitle(line),
      description: line.queue.public_description,
      chat_enabled: line.queue.public_chat_enabled,
      guest_chat_available: line.queue.public_chat_enabled,
      call_enabled: line.queue.public_call_enabled,
    })),
  };
}

export function findServiceSpaces(organisation: Organisation, text: string, limit: number): FoundServiceSpace[] {
  const words = searchForm(text).match(/\S+/g) ?? [];
  const found = organisation.spaces.values().filter((space) => {
    if (!space.publicServiceEnabled || space.suspended || words.length === 0) return false;
    const searched = searchForm(`${space.title} ${space.description}`);
    return words.every((word) => searched.includes(word));
  });
  return found
    .take(limit)
    .map((space) => {
      const { entries = [], ...profile } = profileRecord(space);
      return {
        ...profile,
        public_queue_count: entries.length,
        chat_enabled: entries.some((entry) => entry.chat_enabled),
        call_enabled: entries.some((entry) => entry.call_enabled),
      };
    })
    .toArray();
}
