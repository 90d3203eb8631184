const INCOMPLETE_NUMBER = "Введите номер телефона целиком с кодом страны, например +7 999 123-45-67.";

/** A plus sign and digits. Fails with a sentence for the user. */
export function normalizePhoneNumber(text: string): string {
  const typed = text.trim();
  if (!typed) throw new Error("Введите номер телефона.");
  // Numbers copied from a page or an address book come with typographic spaces and dashes.
  const number = typed.replace(/[\s()\u2010-\u2014-]/g, "").replace(/^8(\d{10})$/, "+7$1");
  if (!/^\+\d{8,15}$/.test(number)) throw new Error(INCOMPLETE_NUMBER);
  return number;
}

/** The field starts as "+7", and people type or paste their whole number behind it all the same. */
export function withoutDoubledCountryCode(text: string): string {
  return text.replace(/^\+7\s*(?:\+|([78])(?=(?:\D*\d){10}\D*$))/, (_, digit) => (digit ? "+7" : "+"));
}
