import { useEffect } from "react";
import { formatFileSize } from "../../../content/contentTexts.ts";
import { MessageFileAttachmentCard } from "../../../content/files/MessageFileAttachmentCard.tsx";
import { albumLayout } from "../../../content/media/albumLayout.ts";
import { findAttachmentViews } from "../../../content/viewer/attachmentViews.ts";
import { fileViewerState, refreshViewerItems } from "../../../content/viewer/viewerItems.ts";
import { FailureBoundary } from "../../../frame/layout/FailureBoundary.tsx";
import { Progress } from "../../../look/status/Progress.tsx";
import { useApp } from "../../../runtime/context.ts";
import { isConfirmedMessage } from "../../../records/message.ts";
import { ThreadActionsContext, useThreadInput } from "../../threadInputs.ts";
import type { ContentProps } from "../messageContent.ts";
import { originLabel } from "./originLabel.ts";

export function FileCards(props: ContentProps) {
  const app = useApp();
  const { onOpenMessageLink } = useThreadInput(ThreadActionsContext);
  const { message, setting } = props;
  useEffect(() => refreshViewerItems(app, message.attachments ?? []), [app, message.attachments]);
  return (
    <div className="fileCards">
      {albumLayout(message.attachments).otherAttachments.map((attachment, index) => {
        const viewer = fileViewerState({ attachment, originLabel: originLabel(props), messageId: message.id });
        const open = (plainMarkdown = false) =>
          app.do.viewer.openViewer({ ...viewer, plainMarkdown, onOpenMessageLink });
        const card = (
          <MessageFileAttachmentCard
            key={index}
            attachment={attachment}
            accessToken={setting.assetToken}
            onOpen={viewer.kind === "file" ? undefined : () => open()}
          />
        );
        const special = isConfirmedMessage(message) ? findAttachmentViews(app, viewer.kind) : undefined;
        if (!special) return card;
        return (
          <FailureBoundary key={index} failure={() => card}>
            <special.Card
              attachment={attachment}
              sourceRevision={message.edited_at ?? ""}
              assetToken={setting.assetToken}
              onOpen={() => open()}
              onOpenPlain={() => open(true)}
            >
              {card}
            </special.Card>
          </FailureBoundary>
        );
      })}
    </div>
  );
}

export function UploadProgress({
  message: { upload_progress, attachments = [], content_kind },
}: Pick<ContentProps, "message">) {
  const { percent, loaded = 0 } = upload_progress ?? {};
  const what = attachments.length > 1 ? "файлов" : content_kind === "voice" ? "голосового сообщения" : "файла";
  return (
    <span className="uploadProgress">
      <span>Загрузка {what}</span>
      <span>{percent === undefined ? loaded > 0 && formatFileSize(loaded) : `${Math.round(percent)}%`}</span>
      <Progress label="Загрузка файлов" percent={percent} />
    </span>
  );
}
