import { useMemo, useState, type ReactNode } from "react";
import { renderMarkdown } from "../../content/markdown/messageMarkdown.ts";
import { classNames } from "../../look/classNames.ts";
import { ChevronRightGlyph } from "../../look/icons/glyphs.ts";
import { Spinner } from "../../look/status/Spinner.tsx";
import type { ContentProps } from "../message/messageContent.ts";
import { actionableToolCards, assistantStatusLines, thinkingText } from "./assistantRules.ts";
import { ResearchActions } from "./ResearchActions.tsx";
import { ToolCardView } from "./ToolCardView.tsx";
import "./assistant.css";

interface FoldProps {
  className: string;
  label: string;
  pending: boolean;
  /** Another value opens it again, as long as the answer is being written. */
  progress: string;
  children: ReactNode;
}

/** All that stands above an assistant's answer: what it needs, what it has done and what it has thought. */
export function AssistantWork({ message, text }: ContentProps) {
  const parts = message.parts ?? [];
  const pending = message.delivery_status === "pending";
  const lines = assistantStatusLines(parts);
  const thinking = thinkingText(parts);
  const fold = { pending, progress: `${lines.length}:${thinking}` };
  return (
    <div className="botStructuredMessage">
      {actionableToolCards(parts).map((card, index) => (
        <ToolCardView key={index} card={card} messageId={message.id} />
      ))}
      {lines.length > 0 && (
        <Fold {...fold} className="messageStatusBlock" label={pending ? "Выполняет" : "Ход работы"}>
          <ol>
            {lines.map((line, index) => (
              <li key={index}>
                {line}
                {pending && !text && index === lines.length - 1 && <Spinner />}
              </li>
            ))}
          </ol>
        </Fold>
      )}
      <ResearchActions parts={parts} pending={pending} />
      {thinking && (
        <Fold {...fold} className="messageThinkingBlock" label={pending ? "Размышляет" : "Размышления"}>
          <Thinking value={thinking} />
        </Fold>
      )}
    </div>
  );
}

function Fold({ className, label, pending, progress, children }: FoldProps) {
  const [fold, setFold] = useState({ isOpen: pending, progress });
  if (pending && fold.progress !== progress) setFold({ isOpen: true, progress });
  const { isOpen } = fold;
  return (
    <div className={classNames("assistantFold", className, pending && `${className}Active`)} data-selection-ignore>
      <button type="button" aria-expanded={isOpen} onClick={() => setFold({ isOpen: !isOpen, progress })}>
        {label}
        <ChevronRightGlyph size="tiny" />
      </button>
      {isOpen && children}
    </div>
  );
}

function Thinking({ value }: { value: string }) {
  const content = useMemo(() => renderMarkdown({ value }), [value]);
  return <div className="messageMarkdown">{content}</div>;
}
