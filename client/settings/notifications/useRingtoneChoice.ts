import { useEffect, useRef, useState } from "react";
import { prepareRingtoneFile } from "../../session/personalMedia/prepareRingtoneFile.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";

interface RingtoneChoice {
  /** Converted and ready to be heard, but not saved yet. */
  chosen?: { file: File; url: string };
  preparing?: boolean;
  error?: string;
}

/** The file that the user has picked as a ringtone. Of several picks only the last one counts. */
export function useRingtoneChoice() {
  const [choice, setChoice] = useState<RingtoneChoice>({});
  const picks = useRef(0);
  const url = choice.chosen?.url;
  useEffect(() => (url ? () => URL.revokeObjectURL(url) : undefined), [url]);
  useEffect(() => () => void picks.current++, []);

  async function choose(picked: File) {
    const pick = ++picks.current;
    setChoice(({ chosen }) => ({ chosen, preparing: true }));
    try {
      const file = await prepareRingtoneFile(picked);
      if (pick === picks.current) setChoice({ chosen: { file, url: URL.createObjectURL(file) } });
    } catch (failure) {
      const error = describeFailure(failure, "Не удалось открыть мелодию.");
      if (pick === picks.current) setChoice(({ chosen }) => ({ chosen, error }));
    }
  }

  /** Clears the choice once `saved` says so, unless another file was picked meanwhile. */
  async function clearWhen(saved: Promise<boolean>) {
    const pick = picks.current;
    setChoice(({ chosen }) => ({ chosen }));
    if ((await saved) && pick === picks.current) setChoice({});
  }

  return { ...choice, choose, clearWhen, clear: () => setChoice({}) };
}
