import "../../look/controls/Field.css";

/**
 * Beside the save button of a form that shows what is in force. What was chosen there waits for days, and would pass for
 * that.
 */
export function UnsavedMark({ isUnsaved }: { isUnsaved: boolean }) {
  return isUnsaved && <small className="fieldHint">Изменения не сохранены</small>;
}
