import { useEffect, useEffectEvent, useId, useRef, useState } from "react";
import { apiGetBotCommands } from "../../core/endpoints/bots.ts";
import { pointToOption } from "../../look/keyboard/pointToOption.ts";
import type { BotCommands } from "../../records/botKeyboard.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { ComposerFacts } from "../composerArea/composerFacts.ts";
import { botCommandSuggestions } from "./botRules.ts";

interface BotCommandMenuProps {
  facts: ComposerFacts;
  /** What has been typed, with its slash. */
  prefix: string;
  onClose: () => void;
}

const FIELD = '.composerBar :is([role="textbox"], textarea)';

/** The focus stays in the text: the arrows move through the list, Tab and Enter take a command, Escape closes it. */
export function BotCommandMenu({ facts, prefix, onClose }: BotCommandMenuProps) {
  const app = useApp();
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  const bots = useBotCommands(facts.conversationId);
  const suggestions = botCommandSuggestions(bots, facts.conversation?.type === "group", prefix);
  const [marked, setMarked] = useState("");
  const markedIndex = suggestions.findIndex(({ command }) => command === marked);
  const active = Math.max(markedIndex, 0);
  const activeCommand = suggestions[active]?.command;

  function choose(command: string) {
    app.do.drafts.setComposerText(`${command} `);
    app.do.drafts.focusComposer();
  }

  const steer = useEffectEvent((event: KeyboardEvent) => {
    const { key, shiftKey, isComposing } = event;
    if (!activeCommand || shiftKey || isComposing || !(event.target as Element).matches(FIELD)) return;
    const step = key === "ArrowDown" ? 1 : key === "ArrowUp" ? -1 : 0;
    if (step) setMarked(suggestions.at((active + step) % suggestions.length)?.command ?? "");
    else if (key === "Escape") onClose();
    // A command that has been typed to its end is sent.
    else if (key === "Tab" || (key === "Enter" && activeCommand !== prefix)) choose(activeCommand);
    else return;
    event.preventDefault();
    event.stopPropagation();
  });

  useEffect(() => {
    const listening = new AbortController();
    document.addEventListener("keydown", (event) => steer(event), { capture: true, signal: listening.signal });
    return () => listening.abort();
  }, []);

  useEffect(() => {
    const option = list.current?.children[active];
    const field = list.current?.parentElement?.querySelector(FIELD);
    if (!option || !field) return;
    option.scrollIntoView({ block: "nearest" });
    return pointToOption(field, id, option.id);
  }, [id, active, activeCommand]);

  if (!activeCommand) return null;
  return (
    <div
      ref={list}
      id={id}
      className="botCommandMenu scrolls"
      role="listbox"
      aria-label="Команды бота"
      tabIndex={-1}
      onMouseDown={(event) => event.preventDefault()}
    >
      {suggestions.map(({ command, description }, index) => (
        <button
          key={index}
          id={`${id}-${index}`}
          type="button"
          role="option"
          aria-selected={index === active}
          tabIndex={-1}
          onMouseMove={() => setMarked(command)}
          onClick={() => choose(command)}
        >
          <strong>{command}</strong> · {description}
        </button>
      ))}
    </div>
  );
}

function useBotCommands(conversationId: string): readonly BotCommands[] {
  const app = useApp();
  const [loaded, setLoaded] = useState<{ conversationId: string; bots: BotCommands[] } | null>(null);
  useEffect(() => {
    const login = currentLogin(app);
    if (!login) return;
    let isWanted = true;
    apiGetBotCommands(login.accessToken, conversationId, document.documentElement.lang || navigator.language).then(
      (bots) => isWanted && Array.isArray(bots) && setLoaded({ conversationId, bots }),
      // The command can still be typed out.
      (error: unknown) => console.warn("[bots] the commands were not loaded", error),
    );
    return () => void (isWanted = false);
  }, [app, conversationId]);
  return loaded?.conversationId === conversationId ? loaded.bots : [];
}
