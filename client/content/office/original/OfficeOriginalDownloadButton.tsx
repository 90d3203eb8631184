import { useState } from "react";
import { Button } from "../../../look/controls/Button.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { DownloadGlyph } from "../../../look/icons/glyphs.ts";
import { Dialog } from "../../../look/overlays/Dialog.tsx";
import { showAlert } from "../../../look/overlays/questions.tsx";
import type { AttachmentPreview } from "../../../records/message.ts";
import { useApp } from "../../../runtime/context.ts";
import { loginSignal } from "../../../session/login.ts";
import { downloadOfficeOriginal } from "./downloadOfficeOriginal.ts";
import { originalOffer } from "./originalOfferRules.ts";

interface DownloadButtonProps {
  preview: AttachmentPreview | undefined;
  accessToken: string;
  attachmentId: string;
  filename: string;
  expectedBytes: number;
}

export function OfficeOriginalDownloadButton(props: DownloadButtonProps) {
  const app = useApp();
  const [step, setStep] = useState<"idle" | "asking" | "running">("idle");
  const offer = originalOffer(props.preview);
  if (!offer) return null;
  const close = () => setStep("idle");

  async function download(warned: boolean) {
    setStep("running");
    try {
      await downloadOfficeOriginal(props.accessToken, props.attachmentId, props.filename, warned, props.expectedBytes);
    } catch (error) {
      if (error instanceof DOMException && error.name === "AbortError") return;
      console.warn("[secure-preview] the original was not saved", error);
      void showAlert({
        title: "Не удалось скачать исходный файл.",
        text: "Проверьте соединение и попробуйте снова.",
        signal: loginSignal(app),
      });
    } finally {
      close();
    }
  }

  return (
    <>
      <IconButton
        className={offer.warns ? "originalWarning" : undefined}
        icon={DownloadGlyph}
        label={offer.name}
        busy={step === "running"}
        onClick={() => setStep("asking")}
      />
      {step === "asking" && (
        <Dialog
          role="alertdialog"
          title={offer.name}
          onClose={close}
          footer={
            <>
              <Button variant="quiet" data-autofocus onClick={close}>
                Отмена
              </Button>
              <Button variant={offer.warns ? "dangerSolid" : "primary"} onClick={() => download(offer.warns)}>
                Скачать
              </Button>
            </>
          }
        >
          <p className="questionText">{offer.question}</p>
        </Dialog>
      )}
    </>
  );
}
