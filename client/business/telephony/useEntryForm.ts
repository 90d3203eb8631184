import { useRef, useState, type ChangeEvent, type FormEvent } from "react";
import type { Unanswered } from "../../spaces/createOnce.ts";

type Texts = Readonly<Record<string, string>>;

/** The texts of a small form that adds something. They go once it is added, unless they have changed meanwhile. */
export function useEntryForm<Form extends Texts>(empty: Form) {
  const [texts, setTexts] = useState(empty);
  const unanswered = useRef<Unanswered[]>([]);
  const trimmed = Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, text.trim()])) as Form;
  return {
    /** As they are sent. */
    texts: trimmed,
    field: (name: keyof Form) => ({
      value: texts[name],
      autoComplete: "off",
      spellCheck: false,
      onChange: ({ target }: ChangeEvent<HTMLInputElement>) => setTexts((held) => ({ ...held, [name]: target.value })),
    }),
    async submit(event: FormEvent, add: (unanswered: Unanswered[]) => Promise<boolean>) {
      event.preventDefault();
      if (await add(unanswered.current)) setTexts((held) => (held === texts ? empty : held));
    },
  };
}
