import "../../look/controls/Field.css";

/**
 * Beside the save button of a form that always stands open. What was chosen there waits for days, and would pass for
 * what is in force.
 */
export function UnsavedMark({ isUnsaved }: { isUnsaved: boolean }) {
  return isUnsaved && <small className="fieldHint">Изменения не сохранены</small>;
}
