import { useEffect, useEffectEvent } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { KeptRequest, RequestState } from "../../core/requests/useFormRequest.ts";
import { StoredText, storedTextKeys } from "../../core/storage/StoredText.ts";
import { typedKey } from "../../core/storage/webStorage.ts";
import { useApp } from "../../runtime/context.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { isSameSaved } from "./savedMeanwhileRules.ts";
import { useAskBeforeUnload } from "./useAskBeforeUnload.ts";
import { createFailurePage, type FailurePage, useTellFailure } from "./useTellFailure.ts";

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

interface KeptFields {
  readonly typed: Values;
  /** What the record held there when that was typed. */
  readonly base: Values;
  /** Typed too, and waiting while the form shows what somebody else has saved. */
  readonly aside: Values;
}

interface KeptForm extends KeptFields {
  readonly request?: RequestState;
  /** A secret went with the view, which whoever comes back has to hear: its field looks like one left alone. */
  readonly hasLostSecret?: boolean;
}

const UNTOUCHED: KeptForm = { typed: {}, base: {}, aside: {} };

/** Also for what is chosen outside of the form that it belongs to. */
export const keptForms = defineResource("keptForms", "account", (app) => {
  const { account } = app;
  const prefix = typedKey(account?.userId ?? "", "form:");
  /** By form. What lies on the device without one is another tab's. */
  const copies = new Map<string, StoredText>();
  const restored = storedTextKeys(prefix).map((key) => {
    const form = key.slice(prefix.length);
    return [form, plainFields(copyOf(form).json)];
  });
  const forms = createStore<Readonly<Record<string, KeptForm>>>(() => Object.fromEntries(restored));

  function copyOf(form: string): StoredText {
    const forget = () => forms.setState({ [form]: UNTOUCHED });
    const copy = copies.get(form) ?? new StoredText(prefix + form, account?.signal, forget);
    copies.set(form, copy);
    return copy;
  }

  const pages = new Map<string, FailurePage>();
  function pageOf(form: string): FailurePage {
    const page = pages.get(form) ?? createFailurePage(app);
    pages.set(form, page);
    return page;
  }

  return {
    forms,
    pageOf,
    store(form: string, kept: KeptFields) {
      if (!account || account.signal.aborted || form.startsWith("page:")) return;
      const fields = plainFields(kept);
      const isEmpty = !Object.values(fields).some((values: Values) => Object.values(values).some(isFilled));
      if (isEmpty) copies.get(form)?.write(null);
      else copyOf(form).write(JSON.stringify(fields));
    },
  };
});

/**
 * What is typed into a form, whose name says which record it is for. It outlives the view: whoever looks into a chat, or
 * is signed out by the server, finds it again. All but its files outlives the page, too. `stored` is what the form shows
 * without it. The `secrets` go with the view, and the browser asks before they go with the page.
 *
 * A name that begins with `choice:` is for what nobody would miss, such as a search: a sign-out does not ask about it.
 * One with `page:` is for what means nothing to a later page, such as which record is being edited.
 */
export function useOldTyped<Fields extends object>(
  form: string,
  stored: Partial<Fields> = {},
  ...secrets: (keyof Fields)[]
): Typed<Fields> {
  // The closures hold this account's: whatever is late must not reach the next person's forms.
  const app = useApp();
  const { forms, pageOf, store } = app.resource(keptForms);
  const { tellFailure, dropFailure } = useTellFailure(pageOf(form));
  const { typed, base, aside, request }: KeptForm = useStore(forms, (kept) => kept[form] ?? UNTOUCHED);
  const record = stored as Values;
  const isAside = Object.keys(aside).length > 0;
  const isRivalled = Object.entries(typed).some(
    ([name, value]) => ![base[name], value].some((known) => isSameSaved(known, record[name])),
  );

  const change = (next: (kept: KeptForm) => KeptForm) =>
    forms.setState((kept) => ({ [form]: next(kept[form] ?? UNTOUCHED) }));
  const isSecret = (name: string) => secrets.includes(name as keyof Fields);
  const withoutSecrets = (fields: Values) =>
    Object.fromEntries(Object.entries(fields).filter(([name]) => !isSecret(name)));
  const holdsSecret = (fields: Values) =>
    Object.entries(fields).some(([name, value]) => isSecret(name) && isFilled(value));
  const dropSecrets = useEffectEvent(() => {
    if (secrets.length === 0) return;
    change((kept) => ({ ...kept, typed: withoutSecrets(kept.typed), hasLostSecret: holdsSecret(kept.typed) }));
  });
  const tellOfLostSecret = useEffectEvent(() => {
    if (!forms.getState()[form]?.hasLostSecret) return;
    change((kept) => ({ ...kept, hasLostSecret: false }));
    app.do.status.setNotice("Пароль или токен, введённый здесь раньше, не сохранился. Введите его снова.");
  });
  useEffect(() => {
    tellOfLostSecret();
    return () => dropSecrets();
  }, []);
  useAskBeforeUnload(holdsSecret(typed));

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
    forget(sent) {
      dropFailure();
      keep((kept) => {
        if (!sent) return UNTOUCHED;
        const since = Object.entries(kept.typed).filter(([name, value]) => !isSame(value, (sent as Values)[name]));
        if (since.length === 0) return UNTOUCHED;
        // What was sent is what the record holds by now.
        return { ...kept, typed: Object.fromEntries(since), base: { ...kept.base, ...withoutSecrets(sent) } };
      });
    },
    rival: (isAside || isRivalled) && !request?.saving ? { isAside, exchange } : undefined,
    request,
    keepRequest: (state) => change((kept) => ({ ...kept, request: state })),
    tellFailure,
    dropFailure,
  };
}

function isSame(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}

function isFilled(value: unknown): boolean {
  return !["", [], null, undefined].some((nothing) => isSame(value, nothing));
}

function plainFields(kept: unknown): KeptFields {
  const { typed, base, aside } = { ...UNTOUCHED, ...(kept as Partial<KeptFields> | undefined) };
  return { typed: plainAmong(typed), base: plainAmong(base), aside: plainAmong(aside) };
}

function plainAmong(fields: Values): Values {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => isPlain(value)));
}

/** What is written as text and comes back as it was, which files do not. */
function isPlain(value: unknown): boolean {
  if (typeof value !== "object" || value === null) return true;
  const isList = Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype;
  return isList && Object.values(value).every(isPlain);
}
