import { useEffect, useEffectEvent } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { KeptRequest, RequestState } from "../../core/requests/useFormRequest.ts";
import { readStoredJson, storedKeys, typedKey, writeStored } from "../../core/storage/webStorage.ts";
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

const keptForms = defineResource("keptForms", "account", ({ account }) => {
  const prefix = typedKey(account?.userId ?? "", "form:");
  const restored = storedKeys(prefix).map((key) => [key.slice(prefix.length), { typed: textsOf(readStoredJson(key)) }]);
  const forms = createStore<Readonly<Record<string, KeptForm>>>(() => Object.fromEntries(restored));

  /** What another tab has saved or given up is no longer waiting here. */
  function follow({ key, oldValue, newValue }: StorageEvent) {
    const form = key?.startsWith(prefix) ? key.slice(prefix.length) : "";
    const isSame = JSON.stringify(textsOf(forms.getState()[form]?.typed)) === oldValue;
    if (isSame && newValue === null) forms.setState({ [form]: UNTOUCHED });
  }
  addEventListener("storage", follow, { signal: account?.signal });

  return {
    forms,
    /** Only texts, and lists of them: files and other records of an earlier page may mean nothing any more. */
    store(form: string, typed: object) {
      if (!account || account.signal.aborted) return;
      const texts = textsOf(typed);
      const isEmpty = Object.values(texts).every(({ length }) => length === 0);
      writeStored(prefix + form, isEmpty ? null : JSON.stringify(texts));
    },
  };
});

const UNTOUCHED: KeptForm = { typed: {} };

/**
 * What is typed into a form, whose name says which record it is for. It outlives the view: whoever looks into a chat, or
 * is signed out by the server, finds it again, and its texts outlive the page. The `secrets` go with the view.
 */
export function useTyped<Fields extends object>(form: string, ...secrets: (keyof Fields)[]): Typed<Fields> {
  // The closures hold this account's: whatever is late must not reach the next person's forms.
  const { forms, store } = useApp().resource(keptForms);
  const { typed, request }: KeptForm = useStore(forms, (kept) => kept[form] ?? UNTOUCHED);
  const change = (next: (kept: KeptForm) => KeptForm) =>
    forms.setState((kept) => ({ [form]: next(kept[form] ?? UNTOUCHED) }));

  const withoutSecrets = (fields: Partial<Fields>) => {
    const rest = { ...fields };
    for (const name of secrets) delete rest[name];
    return rest;
  };
  const dropSecrets = useEffectEvent(() => {
    if (secrets.length > 0) change((kept) => ({ ...kept, typed: withoutSecrets(kept.typed) }));
  });
  useEffect(() => () => dropSecrets(), []);

  return {
    typed,
    request,
    type(fields) {
      change((kept) => ({ ...kept, typed: { ...kept.typed, ...fields } }));
      store(form, withoutSecrets(forms.getState()[form]?.typed ?? {}));
    },
    keepRequest: (state) => change((kept) => ({ ...kept, request: state })),
    forget(sent) {
      if (sent && sent !== (forms.getState()[form] ?? UNTOUCHED).typed) return;
      change(() => UNTOUCHED);
      store(form, {});
    },
  };
}

function textsOf(fields: unknown): Readonly<Record<string, string | string[]>> {
  const isText = (value: unknown) => typeof value === "string";
  return Object.fromEntries(
    Object.entries(fields ?? {}).filter(([, value]) => isText(value) || (Array.isArray(value) && value.every(isText))),
  );
}
