import { IconButton } from "../../look/controls/IconButton.tsx";
import { CloseGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { composerView } from "./composerView.ts";

export function ComposerProblem() {
  const view = useApp().slice(composerView);
  const problem = useSlice(composerView, (state) => state.composerProblem);
  return (
    problem && (
      <Banner
        variant="danger"
        action={
          <IconButton
            size="small"
            icon={CloseGlyph}
            label="Скрыть сообщение"
            onClick={() => view.set({ composerProblem: "" })}
          />
        }
      >
        {problem}
      </Banner>
    )
  );
}
