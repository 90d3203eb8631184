import { useState } from "react";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { CloseGlyph } from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import "./CompactFailure.css";

/** Why a press did nothing, or why nobody is heard, in the places where a minimised call is seen. */
export function CompactFailure({ sentence }: { sentence?: string }) {
  return sentence ? <Sentence key={sentence} text={sentence} /> : null;
}

/** It takes its room from the picture, so whoever has read it can put it away. */
function Sentence({ text }: { text: string }) {
  const [isHidden, setIsHidden] = useState(false);
  if (isHidden) return null;
  const hide = <IconButton size="small" icon={CloseGlyph} label="Скрыть сообщение" onClick={() => setIsHidden(true)} />;
  return (
    <Banner variant="danger" className="compactFailure" title={text} action={hide}>
      {text}
    </Banner>
  );
}
