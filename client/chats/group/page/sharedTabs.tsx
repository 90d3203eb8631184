import type { SharedTab } from "../../shared/collectSharedContent.ts";
import { SharedContentCount, SharedContentPanel } from "../../shared/SharedContentPanel.tsx";

export const mediaTab = sharedTab("media", "Медиа", "Фото, видео, GIF и стикеры из этой группы будут собраны здесь.");
export const filesTab = sharedTab("files", "Файлы", "Файлы из переписки этой группы появятся в этом разделе.");
export const linksTab = sharedTab("links", "Ссылки", "Ссылки из сообщений этой группы появятся здесь.");

function sharedTab(id: SharedTab, label: string, emptyText: string) {
  return {
    id,
    label,
    Count: () => <SharedContentCount tab={id} />,
    Panel: () => <SharedContentPanel tab={id} emptyText={emptyText} />,
  };
}
