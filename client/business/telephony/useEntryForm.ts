import { useState, type ChangeEvent, type FormEvent } from "react";

type Texts = Readonly<Record<string, string>>;

/** The texts of a small form that adds something. They go once it is added. */
export function useEntryForm<Form extends Texts>(empty: Form) {
  const [texts, setTexts] = useState(empty);
  const trimmed = Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, text.trim()])) as Form;
  return {
    /** As they are sent. */
    texts: trimmed,
    field: (name: keyof Form) => ({
      value: texts[name],
      autoComplete: "off",
      spellCheck: false,
      onChange: ({ target }: ChangeEvent<HTMLInputElement>) => setTexts({ ...texts, [name]: target.value }),
    }),
    async submit(event: FormEvent, add: () => Promise<boolean>) {
      event.preventDefault();
      if (await add()) setTexts(empty);
    },
  };
}
