import { useEffect, useEffectEvent } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { KeptRequest, RequestState } from "../../core/requests/useFormRequest.ts";
import { useApp } from "../../runtime/context.ts";
import { defineResource } from "../../runtime/runtime.ts";

export interface Typed<Fields> extends KeptRequest {
  /** Only what was touched, so that the rest follows what others save meanwhile. */
  readonly typed: Partial<Fields>;
  type(fields: Partial<Fields>): void;
  /** After a save, and for "Отмена". With what was `sent`, only if nothing has been typed since. */
  forget(sent?: Partial<Fields>): void;
}

interface KeptForm {
  readonly typed: object;
  readonly request?: RequestState;
}

const keptForms = defineResource("keptForms", "account", () =>
  createStore<Readonly<Record<string, KeptForm>>>(() => ({})),
);

const UNTOUCHED: KeptForm = { typed: {} };

/**
 * What is typed into a form, whose name says which record it is for. It outlives the view: whoever looks into a chat, or
 * is signed out by the server, finds it again. The `secrets` go with the view.
 */
export function useTyped<Fields extends object>(form: string, ...secrets: (keyof Fields)[]): Typed<Fields> {
  // The closures hold this account's: whatever is late must not reach the next person's forms.
  const forms = useApp().resource(keptForms);
  const { typed, request }: KeptForm = useStore(forms, (kept) => kept[form] ?? UNTOUCHED);
  const change = (next: (kept: KeptForm) => KeptForm) =>
    forms.setState((kept) => ({ [form]: next(kept[form] ?? UNTOUCHED) }));

  const dropSecrets = useEffectEvent(() => {
    if (secrets.length === 0) return;
    change((kept) => {
      const rest: Partial<Fields> = { ...kept.typed };
      for (const name of secrets) delete rest[name];
      return { ...kept, typed: rest };
    });
  });
  useEffect(() => () => dropSecrets(), []);

  return {
    typed,
    request,
    type: (fields) => change((kept) => ({ ...kept, typed: { ...kept.typed, ...fields } })),
    keepRequest: (state) => change((kept) => ({ ...kept, request: state })),
    forget: (sent) => change((kept) => (sent && sent !== kept.typed ? kept : UNTOUCHED)),
  };
}
