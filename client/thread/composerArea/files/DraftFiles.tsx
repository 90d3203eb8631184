import { useEffect, useState } from "react";
import { AttachmentTray } from "../../../composer/media/AttachmentTray.tsx";
import { localFileItem } from "../../../composer/media/editedAttachments.ts";
import { createDraftMediaHandlers } from "../../../conversations/drafts/draftMediaHandlers.ts";
import { MEDIA_COMPOSER_ENABLED } from "../../../core/config/buildSettings.ts";
import { isImageFile } from "../../../core/media/attachedFiles.ts";
import { mediaThumbnailBlob, needsRendering } from "../../../core/media/mediaImage.ts";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { FieldError } from "../../../look/controls/Field.tsx";
import { PencilGlyph } from "../../../look/icons/glyphs.ts";
import { Badge } from "../../../look/status/Badge.tsx";
import { speak } from "../../../look/status/speak.ts";
import { useApp } from "../../../runtime/context.ts";
import { composerView } from "../composerView.ts";

export function DraftFiles({ files }: { files: readonly File[] }) {
  const app = useApp();
  const photoProblem = usePhotoProblem(files);
  const pictureCount = files.filter(isImageFile).length;
  const names = files.map(({ name }) => name).join(", ");
  useEffect(() => speak(`Приложено: ${names}`), [names]);

  return (
    <>
      <AttachmentTray
        label="Черновик вложений"
        items={files.map(localFileItem)}
        // With no code to wait for: an Enter before that came would send what has been taken out.
        onRemove={createDraftMediaHandlers(app).removeComposerAttachment}
      >
        {MEDIA_COMPOSER_ENABLED && pictureCount > 0 && (
          <Button
            icon={PencilGlyph}
            aria-label="Просмотреть и изменить фото"
            onClick={() => app.slice(composerView).set({ isMediaComposerOpen: true })}
          >
            Изменить фото
            <Badge>{pictureCount}</Badge>
          </Button>
        )}
      </AttachmentTray>
      {photoProblem && <FieldError>{photoProblem}</FieldError>}
    </>
  );
}

/** A photo without a thumbnail cannot be sent as a photo either, and it is better to hear that before sending. */
function usePhotoProblem(files: readonly File[]): string {
  const view = useApp().slice(composerView);
  const [problem, setProblem] = useState("");

  useEffect(() => {
    let wanted = true;
    Promise.all(files.filter(needsRendering).map(mediaThumbnailBlob)).catch((failure: unknown) => {
      if (!wanted) return;
      setProblem(describeFailure(failure, "Не удалось открыть фото"));
      view.set({ needsReview: true });
    });
    return () => {
      wanted = false;
      setProblem("");
      view.set({ needsReview: false });
    };
  }, [files, view]);

  return problem;
}
