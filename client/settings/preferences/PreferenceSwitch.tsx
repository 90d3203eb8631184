import { useEffect } from "react";
import { Switch } from "../../look/controls/Choice.tsx";
import { FieldError } from "../../look/controls/Field.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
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
  const app = useApp();
  const saved = useSlice(sessionState, ({ session }) => session?.[name] ?? false);
  const save = useSlice(preferenceSaves, (saves) => saves[name]);
  const isSaving = save?.saving !== undefined;

  // A failure that was seen here is old news on the next visit. One that is still to come waits for it.
  useEffect(() => {
    const saves = app.slice(preferenceSaves);
    return () => {
      if (saves.get()[name]?.saving === undefined) saves.set({ [name]: {} });
    };
  }, [app, name]);

  return (
    <>
      {/* A control that is really disabled would lose the keyboard's focus. */}
      <Switch checked={save?.saving ?? saved} aria-disabled={isSaving} {...choice} />
      <SettingsProgress text={isSaving && "Сохраняем…"} />
      {save?.error && <FieldError>{save.error}</FieldError>}
    </>
  );
}
