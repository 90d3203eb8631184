/** For a list that is steered from a field, which keeps the focus. Gives the way to take it back. */
export function pointToOption(field: Element, listId: string, optionId: string): () => void {
  field.setAttribute("aria-controls", listId);
  field.setAttribute("aria-activedescendant", optionId);
  return () => {
    field.removeAttribute("aria-controls");
    field.removeAttribute("aria-activedescendant");
  };
}
