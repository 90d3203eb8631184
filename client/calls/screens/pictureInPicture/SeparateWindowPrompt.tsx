import { useState } from "react";
import { Button } from "../../../look/controls/Button.tsx";
import { Dialog } from "../../../look/overlays/Dialog.tsx";
import { Banner } from "../../../look/status/Banner.tsx";

interface SeparateWindowPromptProps {
  /** Tells whether the browser allowed it. The owner takes the prompt away then. */
  onOpen(): Promise<boolean>;
  onDismiss(): void;
}

export function SeparateWindowPrompt({ onOpen, onDismiss }: SeparateWindowPromptProps) {
  const [step, setStep] = useState<"asking" | "opening" | "refused">("asking");
  const isOpening = step === "opening";

  async function openPictureInPictureFromPrompt() {
    setStep("opening");
    setStep((await onOpen()) ? "asking" : "refused");
  }

  return (
    <Dialog
      title="Открыть звонок в отдельном окне?"
      dismissible={!isOpening}
      onClose={onDismiss}
      footer={
        <>
          <Button variant="quiet" disabled={isOpening} onClick={onDismiss}>
            Не сейчас
          </Button>
          <Button variant="primary" busy={isOpening} data-autofocus onClick={openPictureInPictureFromPrompt}>
            {isOpening ? "Открываем…" : "Открыть окно"}
          </Button>
        </>
      }
    >
      <p>
        Чтобы звонок гарантированно оставался перед глазами после переключения на другую вкладку или приложение,
        откройте мини-окно сейчас. Браузер не всегда разрешает сделать это уже после переключения.
      </p>
      <p className="fieldHint">
        В Chrome автоматическое открытие также зависит от разрешения «Автоматический режим “картинка в картинке”» для
        сайта.
      </p>
      {step === "refused" && (
        <Banner variant="danger">
          Браузер не разрешил открыть отдельное окно. Проверьте разрешение Picture-in-Picture для этого сайта или
          используйте кнопку «Отдельное окно» в панели звонка.
        </Banner>
      )}
    </Dialog>
  );
}
