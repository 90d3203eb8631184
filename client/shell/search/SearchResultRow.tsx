import { Avatar } from "../../core/avatars/Avatar.tsx";
import { formatShortDate } from "../../core/dates/shortDateRules.ts";
import { classNames } from "../../look/classNames.ts";
import { highlightMatches } from "../../look/highlightMatches.tsx";
import { ThreadGlyph } from "../../look/icons/glyphs.ts";
import { Chip } from "../../look/status/Chip.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import type { SearchResultEntry } from "./searchEntries.ts";

interface SearchResultRowProps {
  entry: SearchResultEntry;
  query: string;
  /** Enter would open it. */
  isSelected: boolean;
  isOpen: boolean;
  onOpen(): void;
}

export function SearchResultRow({ entry, query, isSelected, isOpen, onOpen }: SearchResultRowProps) {
  const { key, label, subtitle, author, time } = entry;
  return (
    <ListRow
      id={key}
      className={classNames(isOpen && "searchResult-open", (time || entry.badge) && "searchResult-message")}
      aria-current={isSelected || (isOpen && "page")}
      start={<Avatar kind={entry.avatarKind} title={entry.avatarTitle ?? label} src={entry.avatarSrc} loading="lazy" />}
      title={
        <>
          {entry.isThread && <ThreadGlyph size="small" label="Тред" />}
          <span>{highlightMatches(label, query)}</span>
          {time && <time dateTime={time}>{formatShortDate(time)}</time>}
        </>
      }
      subtitle={
        <>
          {entry.badge && <Chip variant="info">{entry.badge}</Chip>}
          {author && (
            <span className="searchResultAuthor">
              <Avatar kind="dm" title={author.name} src={author.avatarSrc} />
              <span>{highlightMatches(author.name, query)}</span>
            </span>
          )}
          <span className="searchResultText">{highlightMatches(subtitle, query)}</span>
        </>
      }
      onClick={onOpen}
    />
  );
}
