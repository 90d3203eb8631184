import type { Ref } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { keyboardOf } from "./remoteInputRules.ts";

interface RemoteControlToolsProps {
  statusId: string;
  engaged: boolean;
  platform: string;
  stickyModifiers: readonly string[];
  releaseButton: Ref<HTMLButtonElement>;
  onLetGo: () => void;
  onModifier: (code: string) => void;
  onChord: (keys: readonly string[]) => void;
}

export function RemoteControlTools(props: RemoteControlToolsProps) {
  const { engaged, stickyModifiers } = props;
  const { name, modifiers, chords } = keyboardOf(props.platform);
  return (
    <>
      <p id={props.statusId} className="remoteStatus" role="status" data-engaged={engaged || undefined}>
        <strong>{engaged ? "Управление активно" : "Управление приостановлено"}</strong>
        <span>{engaged ? "Esc — освободить мышь и клавиатуру" : "Нажмите на экран, чтобы продолжить управление"}</span>
      </p>
      <Button ref={props.releaseButton} size="small" onClick={props.onLetGo}>
        Освободить мышь <kbd>Esc</kbd>
      </Button>
      <div className="remoteKeys" role="group" aria-label="Сочетания клавиш удалённого компьютера">
        <span>{name}</span>
        {modifiers.map(({ code, label }) => (
          <button
            key={code}
            type="button"
            className="remoteKey"
            title="Модификатор при следующем нажатии на удалённый экран"
            aria-pressed={stickyModifiers.includes(code)}
            onClick={() => props.onModifier(code)}
          >
            {label}
          </button>
        ))}
        {chords.map(({ label, title, keys }) => (
          <button key={label} type="button" className="remoteKey" title={title} onClick={() => props.onChord(keys)}>
            {label}
          </button>
        ))}
      </div>
    </>
  );
}
