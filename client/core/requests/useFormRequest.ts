import { useRef, useState } from "react";
import { ApiRequestError } from "./ApiRequestError.ts";
import { describeFailure } from "./networkErrors.ts";

export interface RequestState {
  readonly saving: boolean;
  readonly error: string;
  /** By which the server names its refusal. */
  readonly code: string;
}

export interface FailureTeller {
  /** For whoever has left the form, or leaves it before they can read there what it says by itself. */
  tellFailure(failure: unknown, whatFailed: string): void;
  /** With a new try, or none any more, the last failure is no news, also where it has been told. */
  dropFailure(): void;
}

/** The form outlives its view, and its request does too. */
export interface KeptRequest extends FailureTeller {
  readonly request: RequestState | undefined;
  keepRequest(state: RequestState): void;
}

const IDLE: RequestState = { saving: false, error: "", code: "" };

/**
 * The one request of a dialog or a form: it runs once at a time, and leaves its failure to be shown in place. Whatever
 * can be left meanwhile gives a form that outlives it, or at least somebody to tell.
 */
export function useFormRequest(failureText: string, form?: FailureTeller & Partial<KeptRequest>) {
  const [own, setOwn] = useState(IDLE);
  const state = form?.keepRequest ? (form.request ?? IDLE) : own;
  const keep = form?.keepRequest ?? setOwn;
  const running = useRef(false);

  async function run(request: () => Promise<unknown>, whatFailed = failureText): Promise<void> {
    if (running.current || state.saving) return;
    running.current = true;
    form?.dropFailure();
    keep({ ...IDLE, saving: true });
    const outcome = await request().then(
      () => IDLE,
      (failure: unknown): RequestState => {
        form?.tellFailure(failure, whatFailed);
        return {
          saving: false,
          error: describeFailure(failure, whatFailed),
          code: failure instanceof ApiRequestError ? failure.code : "",
        };
      },
    );
    running.current = false;
    keep(outcome);
  }

  return { ...state, run };
}
