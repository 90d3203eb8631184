import { OptionsRow } from "../../look/administration/FormRow.tsx";
import { Chip } from "../../look/status/Chip.tsx";

interface SelectRowProps<Value extends string> {
  label: string;
  /** The text of each value, in their order. */
  options: Readonly<Record<Value, string>>;
  unavailable?: readonly Value[];
  value: Value;
  disabled: boolean;
  onChange(value: Value): void;
}

export function SelectRow<Value extends string>(props: SelectRowProps<Value>) {
  const { label, options, unavailable, onChange, ...select } = props;
  return (
    <OptionsRow label={label} {...select} onChange={(event) => onChange(event.target.value as Value)}>
      {(Object.keys(options) as Value[]).map((value) => (
        <option key={value} value={value} disabled={unavailable?.includes(value)}>
          {options[value]}
        </option>
      ))}
    </OptionsRow>
  );
}

/** The first few of what is chosen, and how many more there are. */
export function ChosenChips({ names, shown, none }: { names: readonly string[]; shown: number; none: string }) {
  return (
    <div className="chipRow chosenChips">
      {names.length === 0 && <span className="fieldHint">{none}</span>}
      {names.slice(0, shown).map((name, place) => (
        <Chip key={place} variant="accent" title={name}>
          <span>{name}</span>
        </Chip>
      ))}
      {names.length > shown && <Chip>+{names.length - shown}</Chip>}
    </div>
  );
}

export function withChoice(ids: readonly string[], id: string, isChosen: boolean): string[] {
  const others = ids.filter((one) => one !== id);
  return isChosen ? [...others, id] : others;
}
