import { useState } from "react";
import { messageOf } from "../../../shared/untrusted.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { Button } from "../../look/controls/Button.tsx";
import { AlertGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { decodeFileName } from "../contentTexts.ts";
import { useMediaAddress } from "../media/useMediaAddress.ts";
import { PdfPagesView } from "../pdf/PdfPagesView.tsx";
import { DocumentViewer } from "./DocumentViewer.tsx";
import type { ViewerProps } from "./ViewerFrame.tsx";

/** By the name of the renderer's error. Another try changes nothing about these. */
const FILE_FAULTS = new Map([
  ["InvalidPDFException", "Файл повреждён или это не PDF."],
  ["PasswordException", "Файл защищён паролем."],
]);

export function PdfViewer(props: ViewerProps) {
  const { url, filename } = props.item.attachment;
  const address = useMediaAddress(url, props.assetToken);
  const [error, setError] = useState<unknown>();
  const fileFault = error instanceof Error ? FILE_FAULTS.get(error.name) : undefined;

  function fail(failure: unknown) {
    // The renderer quotes the address, whose query holds the token.
    console.warn("[pdf-preview] failed", messageOf(failure).replaceAll(/\?\S*/g, ""), url);
    setError(failure);
    address.onError();
  }

  return (
    <DocumentViewer {...props}>
      {address.failed ? (
        <EmptyState
          role="alert"
          icon={AlertGlyph}
          title="Не удалось открыть PDF"
          text={
            fileFault
              ? `${fileFault} Попробуйте открыть файл отдельно или скачать его.`
              : describeFailure(error, "Попробуйте открыть файл отдельно или скачать его.")
          }
        >
          {!fileFault && <Button onClick={address.retry}>Повторить</Button>}
        </EmptyState>
      ) : (
        <PdfPagesView url={address.src ?? url} filename={decodeFileName(filename)} onError={fail} />
      )}
    </DocumentViewer>
  );
}
