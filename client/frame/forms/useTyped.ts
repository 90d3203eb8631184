import { createElement, type ReactNode } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { useApp } from "../../runtime/context.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";

export interface Typed<Fields> {
  /** What has been touched; for all other fields the form shows its record. */
  readonly typed: Partial<Fields>;
  /** Stands beside the save button of a stored record, since what waits in its form looks as if it were in force. */
  readonly unsavedMark: ReactNode;
  type(fields: Partial<Fields>): void;
  /** After a save, and for "Отмена". */
  forget(): void;
}

type Values = Readonly<Record<string, unknown>>;

const UNTOUCHED: Values = {};

/** What is typed into long forms, by their names. The tab's own copy outlives a reload. */
export const typedForms = defineResource("typedForms", "account", ({ account }) => {
  const prefix = copiesOf(account?.userId ?? "");
  const forms = createStore<Readonly<Record<string, Values | undefined>>>(() => readCopies(prefix));
  return {
    forms,
    /** The copy leaves out the fields named in `unstored`: secrets and files. */
    type(form: string, fields: Values, unstored: readonly string[] = []) {
      const typed = { ...forms.getState()[form], ...fields };
      forms.setState({ [form]: typed });
      const plain = Object.entries(typed).filter(([name]) => !unstored.includes(name));
      writeCopy(prefix + form, JSON.stringify(Object.fromEntries(plain)));
    },
    forget(form: string) {
      forms.setState({ [form]: undefined });
      writeCopy(prefix + form, null);
    },
  };
});

/**
 * For texts that would hurt to lose: they wait under the form's name, which says which record it is for, while their
 * author looks elsewhere. Every other form is `useState`.
 */
export function useTyped<Fields extends object>(form: string, ...unstored: (keyof Fields & string)[]): Typed<Fields> {
  const { forms, type, forget } = useApp().resource(typedForms);
  const typed = useStore(forms, (all) => all[form] ?? UNTOUCHED);
  const isTouched = Object.keys(typed).length > 0;
  return {
    typed: typed as Partial<Fields>,
    unsavedMark: isTouched && createElement("small", { className: "fieldHint" }, "Изменения не сохранены"),
    type: (fields) => type(form, fields as Values, unstored),
    forget: () => forget(form),
  };
}

export function deleteTypedCopies(_app: AppRuntime, userId: string): void {
  for (const key of copyKeys(copiesOf(userId))) sessionStorage.removeItem(key);
}

function copiesOf(userId: string): string {
  return `velmo.typed.${userId}:form:`;
}

function copyKeys(prefix: string): string[] {
  return Object.keys(sessionStorage).filter((key) => key.startsWith(prefix));
}

function readCopies(prefix: string): Record<string, Values> {
  try {
    const read = (key: string) => JSON.parse(sessionStorage.getItem(key) ?? "{}") as Values;
    return Object.fromEntries(copyKeys(prefix).map((key) => [key.slice(prefix.length), read(key)]));
  } catch {
    return {};
  }
}

function writeCopy(key: string, text: string | null): void {
  try {
    if (text === null) sessionStorage.removeItem(key);
    else sessionStorage.setItem(key, text);
  } catch {
    // Without the storage a reload loses what was typed.
  }
}
