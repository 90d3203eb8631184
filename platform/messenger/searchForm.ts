/** Texts are compared without regard to case, and "ё" as "е". */
export function searchForm(text: string): string {
  return text.toLowerCase().replaceAll("ё", "е");
}
