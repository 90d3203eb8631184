import { useEffect, useRef, useState } from "react";
import { threadModes } from "../../conversations/messages/threadModeState.ts";
import { isTouchedPhone } from "../../frame/layout/layoutState.ts";
import { Button } from "../../look/controls/Button.tsx";
import { TrashGlyph } from "../../look/icons/glyphs.ts";
import { countOf } from "../../look/plural.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { ThreadHistoryContext, ThreadSubjectContext, useThreadInput } from "../threadInputs.ts";
import { DeleteMessagesDialog } from "./DeleteMessagesDialog.tsx";
import { COMMANDS_AFTER_COUNT, COMMANDS_BEFORE_COUNT } from "./selectionCommands.ts";
import type { SelectionCommand, SelectionFacts } from "./selectionFacts.ts";
import { watchSelectionPresses } from "./selectionPresses.ts";
import "./selection.css";

/** Stands in the composer's place while messages are selected. */
export function SelectionBar() {
  const app = useApp();
  const bar = useRef<HTMLDivElement>(null);
  const [deleting, setDeleting] = useState(false);
  const selected = useSlice(threadModes, (modes) => modes.selectedMessages);
  const loaded = new Map(useThreadInput(ThreadHistoryContext).messages.map((message) => [message.id, message]));
  const messages = selected.map((message) => loaded.get(message.id) ?? message);
  const facts = { ...useThreadInput(ThreadSubjectContext), messages };

  useEffect(() => {
    const { toggleMessageSelection, clearMessageSelection } = app.do.threadModes;
    const listening = new AbortController();
    const panel = bar.current?.closest(".threadPanel");
    if (panel) watchSelectionPresses(panel, toggleMessageSelection, listening.signal);
    // Dialogs and menus keep their own Escape from coming this far.
    addEventListener("keydown", (event) => event.key === "Escape" && clearMessageSelection(), listening);
    return () => {
      listening.abort();
      // Typing goes on where the selection interrupted it, unless the user has taken the focus somewhere.
      const isAstray = document.activeElement?.matches("body, .threadBody");
      if (isAstray && !isTouchedPhone()) app.do.drafts.focusComposer();
    };
  }, [app]);

  return (
    <div ref={bar} className="selectionBar" role="group" aria-label="Выбранные сообщения">
      <Commands commands={COMMANDS_BEFORE_COUNT} facts={facts} />
      <Button variant="danger" size="small" icon={TrashGlyph} onClick={() => setDeleting(true)}>
        Удалить
      </Button>
      <p role="status">{countOf(messages.length, ["сообщение", "сообщения", "сообщений"])} выбрано</p>
      <Commands commands={COMMANDS_AFTER_COUNT} facts={facts} />
      {deleting && <DeleteMessagesDialog facts={facts} onClose={() => setDeleting(false)} />}
    </div>
  );
}

function Commands({ commands, facts }: { commands: readonly SelectionCommand[]; facts: SelectionFacts }) {
  const app = useApp();
  return commands.map(
    (command, place) =>
      command.isOffered(facts) && (
        <Button
          key={place}
          variant="quiet"
          size="small"
          icon={command.icon}
          disabled={command.isDisabled?.(app, facts)}
          onClick={() => command.run(app, facts)}
        >
          {command.label(facts)}
        </Button>
      ),
  );
}
