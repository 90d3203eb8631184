import { Fragment, useRef, useState, type ElementType, type ReactNode } from "react";
import { flushSync } from "react-dom";
import { hiddenSite } from "../../content/markdown/hiddenSite.ts";
import type { ContentProps } from "../message/messageContent.ts";
import { parseBotMarkup, safeExternalUrl, splitByEntities, type BotEntity, type TextSegment } from "./botRules.ts";

const TAGS = new Map<string, ElementType>([
  ["bold", "strong"],
  ["italic", "em"],
  ["strikethrough", "s"],
  ["underline", "u"],
  ["code", "code"],
  ["pre", "code"],
  ["blockquote", "q"],
  ["expandable_blockquote", "q"],
]);

/** A bot's text is never Markdown: its entities alone format it. */
export function BotFormattedText({ message, foot }: ContentProps) {
  const { body } = message;
  const element = useRef<HTMLDivElement>(null);
  // By place and content, so that a spoiler that an edit brings is closed.
  const [revealed, setRevealed] = useState<readonly string[]>([]);
  const keyOf = (entity: BotEntity) => `${entity.offset}:${coveredText(body, entity)}`;

  function reveal(spoiler: BotEntity, button: HTMLElement) {
    const hadFocus = button === document.activeElement;
    flushSync(() => setRevealed([...revealed, keyOf(spoiler)]));
    if (hadFocus) element.current?.focus({ preventScroll: true });
  }

  function draw({ start, text, entities }: TextSegment): ReactNode {
    const spoiler = entities.find((entity) => entity.type === "spoiler" && !revealed.includes(keyOf(entity)));
    if (!spoiler) return entities.reduce<ReactNode>((content, entity) => wrap(content, entity, body), text);
    // One button for the whole spoiler, however many segments its formatting cuts it into.
    return (
      start === spoiler.offset && (
        <button type="button" className="botSpoiler" onClick={(event) => reveal(spoiler, event.currentTarget)}>
          Показать скрытый текст
        </button>
      )
    );
  }

  return (
    <div ref={element} className="bubbleText messageMarkdown botText" tabIndex={-1} data-selection-text>
      {splitByEntities(body, parseBotMarkup(message)?.entities ?? []).map((segment) => (
        <Fragment key={segment.start}>{draw(segment)}</Fragment>
      ))}
      {foot}
    </div>
  );
}

function wrap(content: ReactNode, entity: BotEntity, body: string): ReactNode {
  const Tag = TAGS.get(entity.type);
  if (Tag) return <Tag>{content}</Tag>;
  const isLink = entity.type === "text_link" || entity.type === "url";
  const words = coveredText(body, entity);
  const href = isLink && safeExternalUrl(entity.url || words);
  if (!href) return content;
  return (
    <a href={href} target="_blank" rel="noreferrer">
      {content}
      {hiddenSite(words, href)}
    </a>
  );
}

function coveredText(body: string, { offset, length }: BotEntity): string {
  return body.slice(offset, offset + length);
}
