import type { ReactNode } from "react";
import type { ViewerProps } from "../../content/viewer/ViewerFrame.tsx";
import { useApp } from "../../runtime/context.ts";
import { openRecapProfile } from "./openRecapProfile.ts";
import { useRecapDocument } from "./recapDocuments.ts";
import { MeetingRecapViewer } from "./viewer/MeetingRecapViewer.tsx";

/** Shows the recap that a Markdown file belongs to; its children for any other, and until that is known. */
export function RecapAttachmentView({
  viewer,
  item: { attachment },
  assetToken,
  onClose,
  onGoToMessage,
  children,
}: ViewerProps & { children: ReactNode }) {
  const app = useApp();
  const { doc } = useRecapDocument(attachment.id);
  if (!doc) return children;
  return (
    <MeetingRecapViewer
      key={doc.revision}
      doc={doc}
      attachment={attachment}
      assetToken={assetToken}
      onClose={onClose}
      onGoToMessage={onGoToMessage}
      onMarkdownOpen={() => app.do.viewer.openViewer({ ...viewer, plainMarkdown: true })}
      onOpenProfile={(person) => openRecapProfile(app, person)}
    />
  );
}
