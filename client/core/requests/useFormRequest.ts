import { useRef, useState } from "react";
import { describeFailure } from "./networkErrors.ts";

/** The one request of a dialog or a form: it runs once at a time, and leaves its failure to be shown in place. */
export function useFormRequest(failureText: string) {
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState("");
  const running = useRef(false);

  async function run(request: () => Promise<unknown>, whatFailed = failureText): Promise<void> {
    if (running.current) return;
    running.current = true;
    setSaving(true);
    setError("");
    await request().catch((failure: unknown) => setError(describeFailure(failure, whatFailed)));
    running.current = false;
    setSaving(false);
  }

  return { saving, error, run };
}
