import type { Ref } from "react";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CloseGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import { RemoteControlButton } from "./RemoteControlButton.tsx";
import type { RemoteControl } from "./RemoteControlEnds.tsx";
import "./RemoteControlBar.css";

interface RemoteControlBarProps {
  control: RemoteControl;
  onRequest: () => void;
  /** Where the input layer puts its tools. */
  toolbarHostRef: Ref<HTMLDivElement>;
}

/** Says who controls what, for as long as somebody does. */
export function RemoteControlBar({ control, onRequest, toolbarHostRef }: RemoteControlBarProps) {
  const { state, hosting, reason, link } = control;
  if (state === "idle" && !hosting) {
    if (!reason || reason === "local_stop") return null;
    return (
      <Banner
        action={<IconButton size="small" icon={CloseGlyph} label="Скрыть уведомление" onClick={() => link.stop()} />}
      >
        {reason === "denied"
          ? "Запрос отклонён"
          : "Управление недоступно или завершено. Для продолжения отправьте новый запрос."}
      </Banner>
    );
  }
  return (
    <div className="remoteBar" role="group" aria-label="Удалённое управление">
      {state === "active" ? (
        <div ref={toolbarHostRef} className="remoteTools" />
      ) : (
        <p role="status">
          {state === "pending" && <Spinner />}
          {hosting ? "Участник управляет вашим компьютером" : "Ожидаем разрешения на управление"}
        </p>
      )}
      <RemoteControlButton control={control} onRequest={onRequest} />
    </div>
  );
}
