import { useEffect, useEffectEvent } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { KeptRequest, RequestState } from "../../core/requests/useFormRequest.ts";
import { StoredText } from "../../core/storage/StoredText.ts";
import { readStoredJson, storedKeys, typedKey } from "../../core/storage/webStorage.ts";
import { useApp } from "../../runtime/context.ts";
import { defineResource } from "../../runtime/runtime.ts";

export interface Typed<Fields> extends KeptRequest {
  /** Only what differs from the record, so that the rest follows what others save meanwhile. */
  readonly typed: Partial<Fields>;
  type(fields: Partial<Fields>): void;
  /** After a save, and for "Отмена". With what was `sent`, all but what has been typed since. */
  forget(sent?: Partial<Fields>): void;
  /** For a `RivalEdit` in the form: somebody else has saved what was being edited here. */
  readonly rival: Rival | undefined;
}

export interface Rival {
  /** The form shows what is saved, and what was typed waits. */
  readonly isAside: boolean;
  exchange(): void;
}

type Values = Readonly<Record<string, unknown>>;
type Texts = Readonly<Record<string, string | readonly string[]>>;

interface KeptTexts {
  readonly typed: Values;
  /** What the record held there when that was typed. */
  readonly base: Values;
  /** Typed too, and waiting while the form shows what somebody else has saved. */
  readonly aside: Values;
}

interface KeptForm extends KeptTexts {
  readonly request?: RequestState;
}

const UNTOUCHED: KeptForm = { typed: {}, base: {}, aside: {} };

const keptForms = defineResource("keptForms", "account", ({ account }) => {
  const prefix = typedKey(account?.userId ?? "", "form:");
  const keys = storedKeys(prefix);
  const copies = new Map(keys.map((key) => [key, new StoredText(key)]));
  const restored = keys.map((key) => [key.slice(prefix.length), textsOf(readStoredJson(key))]);
  const forms = createStore<Readonly<Record<string, KeptForm>>>(() => Object.fromEntries(restored));

  /** What another tab has saved or given up is no longer waiting here. */
  function follow({ key, oldValue, newValue }: StorageEvent) {
    if (!key || !oldValue || newValue !== null || copies.get(key)?.text !== oldValue) return;
    copies.delete(key);
    forms.setState({ [key.slice(prefix.length)]: UNTOUCHED });
  }
  addEventListener("storage", follow, { signal: account?.signal });

  return {
    forms,
    store(form: string, kept: KeptTexts) {
      if (!account || account.signal.aborted) return;
      const texts = textsOf(kept);
      const isEmpty = Object.values(texts).every((fields) => Object.values(fields).every(({ length }) => length === 0));
      const key = prefix + form;
      // What lies there without a copy is another tab's.
      if (isEmpty && !copies.has(key)) return;
      const copy = copies.get(key) ?? new StoredText(key);
      copies.set(key, copy);
      copy.write(isEmpty ? null : JSON.stringify(texts));
    },
  };
});

/**
 * What is typed into a form, whose name says which record it is for. It outlives the view: whoever looks into a chat, or
 * is signed out by the server, finds it again, and its texts outlive the page. `stored` is what the form shows without
 * it. The `secrets` go with the view. A name that begins with `choice:` is for what nobody would miss, such as a search:
 * a sign-out does not ask about it.
 */
export function useTyped<Fields extends object>(
  form: string,
  stored: Partial<Fields> = {},
  ...secrets: (keyof Fields)[]
): Typed<Fields> {
  // The closures hold this account's: whatever is late must not reach the next person's forms.
  const { forms, store } = useApp().resource(keptForms);
  const { typed, base, aside, request }: KeptForm = useStore(forms, (kept) => kept[form] ?? UNTOUCHED);
  const record = stored as Values;
  const isAside = Object.keys(aside).length > 0;
  const isRivalled = Object.entries(typed).some(
    ([name, value]) => ![base[name], value].some((known) => isSame(comparable(known), comparable(record[name]))),
  );

  const change = (next: (kept: KeptForm) => KeptForm) =>
    forms.setState((kept) => ({ [form]: next(kept[form] ?? UNTOUCHED) }));
  const isSecret = (name: string) => secrets.includes(name as keyof Fields);
  const withoutSecrets = (fields: Values) =>
    Object.fromEntries(Object.entries(fields).filter(([name]) => !isSecret(name)));
  const dropSecrets = useEffectEvent(() => {
    if (secrets.length > 0) change((kept) => ({ ...kept, typed: withoutSecrets(kept.typed) }));
  });
  useEffect(() => () => dropSecrets(), []);

  /** On the device as well. */
  function keep(next: (kept: KeptForm) => KeptForm) {
    change(next);
    const kept = forms.getState()[form] ?? UNTOUCHED;
    store(form, { ...kept, typed: withoutSecrets(kept.typed) });
  }

  const type = (fields: Values) =>
    keep((kept) => {
      const all = Object.entries({ ...kept.typed, ...fields }).filter(([name, value]) => !isSame(value, record[name]));
      const bases = all.map(([name]) => [name, (name in kept.typed ? kept.base : record)[name]]);
      return { ...kept, typed: Object.fromEntries(all), base: Object.fromEntries(bases) };
    });

  function exchange() {
    // The secrets stay: no record shows them.
    const kept = Object.fromEntries(Object.entries(typed).filter(([name]) => isSecret(name)));
    change((form) => ({ ...form, typed: kept, aside: withoutSecrets(typed) }));
    type(aside);
  }

  return {
    typed: typed as Partial<Fields>,
    type,
    forget: (sent) =>
      keep((kept) => {
        if (!sent) return UNTOUCHED;
        const since = Object.entries(kept.typed).filter(([name, value]) => !isSame(value, (sent as Values)[name]));
        if (since.length === 0) return UNTOUCHED;
        // What was sent is what the record holds by now.
        return { ...kept, typed: Object.fromEntries(since), base: { ...kept.base, ...withoutSecrets(sent) } };
      }),
    rival: (isAside || isRivalled) && !request?.saving ? { isAside, exchange } : undefined,
    request,
    keepRequest: (state) => change((kept) => ({ ...kept, request: state })),
  };
}

function isSame(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}

/** A server trims texts, and gives the members of a list in any order. */
function comparable(value: unknown): unknown {
  return typeof value === "string" ? value.trim() : Array.isArray(value) ? value.toSorted() : value;
}

/** Only texts, and lists of them: files and other records of an earlier page may mean nothing any more. */
function textsOf(kept: unknown): Record<keyof KeptTexts, Texts> {
  const { typed, base, aside } = { ...UNTOUCHED, ...(kept as Partial<KeptTexts> | undefined) };
  return { typed: textsAmong(typed), base: textsAmong(base), aside: textsAmong(aside) };
}

function textsAmong(fields: Values): Texts {
  const isText = (value: unknown): value is string => typeof value === "string";
  const texts = Object.entries(fields).flatMap(([name, value]) =>
    isText(value) || (Array.isArray(value) && value.every(isText)) ? [[name, value] as const] : [],
  );
  return Object.fromEntries(texts);
}
