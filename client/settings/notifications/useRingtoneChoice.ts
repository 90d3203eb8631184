import { useRef, useState } from "react";
import { prepareRingtoneFile } from "../../calls/engine/sounds/prepareRingtoneFile.ts";
import { usePreview } from "../../core/media/usePreview.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { useAskBeforeUnload } from "../../frame/forms/useAskBeforeUnload.ts";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";

interface Preparation {
  preparing?: boolean;
  error?: string;
}

/**
 * The file that the user has picked as a ringtone. Of several picks only the last one counts, and it waits for whoever
 * looks elsewhere before saving it.
 */
export function useRingtoneChoice() {
  /** Converted and ready to be heard, but not saved yet. */
  const { typed, type, forget } = useOldTyped<{ file: File }>("page:ringtone");
  const { file } = typed;
  useAskBeforeUnload(file !== undefined);
  const url = usePreview(file ?? null);
  const [preparation, setPreparation] = useState<Preparation>({});
  const picks = useRef(0);

  async function choose(picked: File) {
    const pick = ++picks.current;
    setPreparation({ preparing: true });
    const outcome = await prepareRingtoneFile(picked).then(
      (prepared) => ({ prepared }),
      (failure: unknown) => ({ error: describeFailure(failure, "Не удалось открыть мелодию.") }),
    );
    if (pick !== picks.current) return;
    if ("prepared" in outcome) type({ file: outcome.prepared });
    setPreparation("error" in outcome ? outcome : {});
  }

  /** Clears the choice once `saved` says so, unless another file was picked meanwhile. */
  async function clearWhen(saved: Promise<boolean>) {
    const pick = picks.current;
    setPreparation({});
    if ((await saved) && pick === picks.current) forget();
  }

  function clear() {
    setPreparation({});
    forget();
  }

  return { ...preparation, chosen: file && { file, url }, choose, clearWhen, clear };
}
