import { Switch } from "../../look/controls/Choice.tsx";
import { FieldError } from "../../look/controls/Field.tsx";
import { useSlice } from "../../runtime/context.ts";
import { sessionState } from "../../session/sessionState.ts";
import { SettingsProgress } from "../page/SettingsSection.tsx";
import { type Preference, preferenceSaves } from "./preferenceSaves.ts";

interface PreferenceSwitchProps {
  name: Preference;
  label: string;
  hint: string;
  onChange: (checked: boolean) => void;
}

/** Moves at once, and back when the server refuses. */
export function PreferenceSwitch({ name, ...choice }: PreferenceSwitchProps) {
  const saved = useSlice(sessionState, ({ session }) => session?.[name] ?? false);
  const save = useSlice(preferenceSaves, (saves) => saves[name]);
  const isSaving = save?.saving !== undefined;
  return (
    <>
      {/* A control that is really disabled would lose the keyboard's focus. */}
      <Switch checked={save?.saving ?? saved} aria-disabled={isSaving} {...choice} />
      <SettingsProgress text={isSaving && "Сохраняем…"} />
      {save?.error && <FieldError>{save.error}</FieldError>}
    </>
  );
}
