import { sampleUpload, uploader } from "../../platform/messenger/resources/attachments/testUploads.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { Figure, Stage } from "./measurement.ts";
import { measureOpenChat } from "./openChat.ts";

/** The opening of a cached chat in which three messages of every eight are albums of two to five pictures. */
export function measureOpenMediaChat(stage: Stage): Promise<Figure> {
  const pictures = samplePictures();
  return measureOpenChat(stage, async (server, chatId, length) => {
    const send = uploader(server, PEOPLE.pavel.id, chatId);
    for (let index = 0; index < length; index++) {
      const album = [2, 5, 7].includes(index % 8) ? pictures.slice(0, 2 + (index % 4)) : [];
      await send(album, { body: `Снимки с открытия отделения, часть ${index + 1}` });
    }
  });
}

export function samplePictures(): File[] {
  return ["altai-dawn", "forest", "altai-lake", "city", "altai-night"].map((name) =>
    sampleUpload(`${name}.webp`, "image/webp"),
  );
}
