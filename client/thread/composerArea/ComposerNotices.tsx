import { composerState, warnOfStorage } from "../../conversations/drafts/composerState.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { ComposerProblem } from "./ComposerProblem.tsx";
import { UnsavedEdits } from "./UnsavedEdits.tsx";

/** What has gone wrong with the draft. While its photos are being reviewed, that window tells of refused files. */
export function ComposerNotices({ isReviewing, isStuck }: { isReviewing: boolean; isStuck: boolean }) {
  const app = useApp();
  const error = useSlice(composerState, (state) => state.draftStorageError);
  const warning = useSlice(composerState, (state) => state.draftStorageWarning);
  return (
    <div className="composerNotices">
      {isStuck && <Banner>Отправлять сюда сообщения сейчас нельзя. Ваш черновик сохранён.</Banner>}
      {error && (
        <Banner
          variant="warning"
          action={<TextButton onClick={() => void app.do.drafts.retryDraftStorage()}>Повторить</TextButton>}
        >
          {error}
        </Banner>
      )}
      {warning && (
        <Banner variant="warning" action={<TextButton onClick={() => warnOfStorage(app, "")}>Понятно</TextButton>}>
          {warning}
        </Banner>
      )}
      <UnsavedEdits />
      {!isReviewing && <ComposerProblem />}
    </div>
  );
}
