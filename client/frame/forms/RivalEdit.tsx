import { TextButton } from "../../look/controls/Button.tsx";
import { holdPresses } from "../../look/controls/steady.ts";
import { Banner } from "../../look/status/Banner.tsx";
import type { Rival } from "./oldTyped.ts";

/** Stands in a form that edits something which others may change meanwhile: a save must not replace theirs unseen. */
export function RivalEdit({ rival }: { rival: Rival | undefined }) {
  if (!rival) return null;
  const { isAside, exchange } = rival;
  return (
    <Banner
      variant="warning"
      action={
        // It comes to where the button that saves has stood, perhaps under a second press on that.
        <TextButton ref={holdPresses} onClick={exchange}>
          {isAside ? "Вернуть" : "Показать"}
        </TextButton>
      }
    >
      {isAside
        ? "Ваш вариант отложен до сохранения."
        : "Пока вы редактировали, это изменили. Если сохранить, останется ваш вариант."}
    </Banner>
  );
}
