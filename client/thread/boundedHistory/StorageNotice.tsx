import { historyStorage, withStoredHistory } from "../../conversations/storedHistory/storedHistory.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { loginSignal } from "../../session/login.ts";
import "./StorageNotice.css";

/** The device takes no more of the history. What was written goes on its way all the same. */
export function StorageNotice({ conversationId }: { conversationId: string }) {
  const app = useApp();
  const paused = useSlice(historyStorage, (storage) => storage.paused);
  if (!paused) return null;

  async function makeRoom() {
    const confirmed = await askToConfirm({
      title: "Удалить загруженную историю этого чата с устройства?",
      text: "Черновики и неотправленные сообщения останутся.",
      confirmLabel: "Удалить с устройства",
      danger: true,
      signal: loginSignal(app),
    });
    if (confirmed) await withStoredHistory(app, (history, account) => history.clear(account, conversationId));
  }

  return (
    <Banner
      variant="warning"
      className="storageNotice"
      action={
        <>
          <TextButton onClick={() => void withStoredHistory(app, (history) => history.retry())}>
            Повторить сохранение
          </TextButton>
          <TextButton onClick={() => void makeRoom()}>Освободить место этого чата</TextButton>
        </>
      }
    >
      Новая история не сохраняется для чтения без сети. Загруженные ранее сообщения сохранены.
    </Banner>
  );
}
