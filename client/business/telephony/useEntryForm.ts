import type { ChangeEvent, FormEvent } from "react";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";
import { useApp } from "../../runtime/context.ts";
import { unansweredOf, type Unanswered } from "../../core/requests/createOnce.ts";

type Texts = Readonly<Record<string, string>>;

/** The texts of a small form that adds something. They go once it is added, unless they have changed meanwhile. */
export function useEntryForm<Form extends Texts>(name: string, empty: Form) {
  const app = useApp();
  const { typed, type, forget } = useOldTyped<Texts>(name);
  const texts = { ...empty, ...typed };
  const trimmed = Object.fromEntries(Object.entries(texts).map(([field, text]) => [field, text.trim()])) as Form;
  return {
    /** As they are sent. */
    texts: trimmed,
    field: (field: keyof Form & string) => ({
      value: texts[field],
      autoComplete: "off",
      spellCheck: false,
      onChange: ({ target }: ChangeEvent<HTMLInputElement>) => type({ [field]: target.value }),
    }),
    async submit(event: FormEvent, add: (unanswered: Unanswered[]) => Promise<boolean>) {
      event.preventDefault();
      if (await add(unansweredOf(app, name))) forget(typed);
    },
  };
}
