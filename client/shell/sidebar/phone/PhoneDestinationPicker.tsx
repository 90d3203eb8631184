import { useEffect, useRef, useState, type ReactNode } from "react";
import {
  layoutTolerantQueryVariants,
  matchesLayoutTolerantQuery,
} from "../../../conversations/display/layoutTolerantQuery.ts";
import { Avatar } from "../../../core/avatars/Avatar.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { SearchField } from "../../../look/controls/SearchField.tsx";
import {
  CheckGlyph,
  ChevronDownGlyph,
  ChevronUpGlyph,
  FolderGlyph,
  PinFillGlyph,
  PinGlyph,
  SearchGlyph,
  SpaceGlyph,
} from "../../../look/icons/glyphs.ts";
import { Dialog } from "../../../look/overlays/Dialog.tsx";
import { useBackStep } from "../../../look/overlays/useBackStep.ts";
import { Badge } from "../../../look/status/Badge.tsx";
import { EmptyState } from "../../../look/status/EmptyState.tsx";
import { ListRow } from "../../../look/surfaces/ListRow.tsx";
import { unreadBadgeLabel } from "../../notifications/unreadBadgeLabel.ts";
import type { Destinations, PhoneDestination } from "./useDestinations.ts";
import "./PhoneDestinationPicker.css";

interface PickerProps extends Omit<Destinations, "shortcuts"> {
  onClose(): void;
}

const SEARCH_LABEL = "Найти пространство или папку";
const SECTIONS = [
  { kind: "folder", heading: "Личные папки" },
  { kind: "space", heading: "Пространства" },
];

export function PhoneDestinationPicker(picker: PickerProps) {
  const { destinations, onClose } = picker;
  const [query, setQuery] = useState("");
  const variants = layoutTolerantQueryVariants(query);
  // A space is listed for the sake of its folders too.
  const matching = destinations.filter(({ title, subtitle, parentSpaceId }) =>
    matchesLayoutTolerantQuery(parentSpaceId ? `${title} ${subtitle}` : title, variants),
  );
  const foldersOf = ({ id }: PhoneDestination) => matching.filter(({ parentSpaceId }) => parentSpaceId === id);
  const found = destinations.filter((place) => matching.includes(place) || foldersOf(place).length > 0);
  const list = useRef<HTMLDivElement>(null);
  useBackStep("chat-destinations", onClose);
  useEffect(() => {
    list.current?.querySelector('[aria-current="page"]')?.scrollIntoView({ block: "center" });
  }, []);

  return (
    <Dialog
      className="dialog-fullOnPhone destinationPicker"
      title="Пространства и папки"
      closeLabel="Закрыть"
      onClose={onClose}
    >
      <SearchField label={SEARCH_LABEL} placeholder={SEARCH_LABEL} value={query} onChange={setQuery} />
      {/* The focus starts here: in the field it would raise the keyboard over the list. */}
      <div ref={list} className="destinationList scrolls" tabIndex={-1} data-autofocus>
        {SECTIONS.map(({ kind, heading }) => {
          const listed = found.filter((destination) => destination.kind === kind);
          return (
            listed.length > 0 && (
              <section key={kind} aria-label={heading}>
                <h3>{heading}</h3>
                {listed.map((destination) => (
                  <DestinationGroup
                    key={destination.key}
                    destination={destination}
                    folders={foldersOf(destination)}
                    searching={query.trim() !== ""}
                    {...picker}
                  />
                ))}
              </section>
            )
          );
        })}
        {destinations.length === 0 && (
          <EmptyState
            icon={SpaceGlyph}
            title="Пока нет пространств и папок"
            text="Создать их можно из меню нового чата."
          />
        )}
        {destinations.length > 0 && found.length === 0 && (
          <EmptyState icon={SearchGlyph} title="Ничего не найдено" text="Попробуйте изменить запрос." />
        )}
      </div>
    </Dialog>
  );
}

interface RowProps extends PickerProps {
  destination: PhoneDestination;
  children?: ReactNode;
}

function DestinationGroup({
  folders,
  searching,
  ...row
}: RowProps & { folders: PhoneDestination[]; searching: boolean }) {
  const { destination, selectedKey } = row;
  const [expanded, setExpanded] = useState([destination, ...folders].some(({ key }) => key === selectedKey));
  return (
    <>
      <DestinationRow {...row}>
        {folders.length > 0 && !searching && (
          <IconButton
            icon={expanded ? ChevronUpGlyph : ChevronDownGlyph}
            label={`${expanded ? "Свернуть" : "Развернуть"} ${destination.title}`}
            aria-expanded={expanded}
            onClick={() => setExpanded(!expanded)}
          />
        )}
      </DestinationRow>
      {(expanded || searching) &&
        folders.map((folder) => <DestinationRow key={folder.key} {...row} destination={folder} />)}
    </>
  );
}

function DestinationRow({ destination, children, ...picker }: RowProps) {
  const { key, kind, title, subtitle, avatarUrl, unreadCount } = destination;
  const isSelected = key === picker.selectedKey;
  const isPinned = picker.pinnedKeys.includes(key);
  return (
    <div className="destinationRow" data-kind={kind}>
      <ListRow
        aria-label={`Выбрать ${title}`}
        aria-current={isSelected ? "page" : undefined}
        icon={kind === "space" ? undefined : FolderGlyph}
        start={<Avatar kind="space" title={title} src={avatarUrl} />}
        title={title}
        subtitle={subtitle}
        end={
          <>
            {unreadCount > 0 && <Badge>{unreadBadgeLabel(unreadCount)}</Badge>}
            {isSelected && <CheckGlyph />}
          </>
        }
        onClick={() => {
          picker.selectDestination(destination);
          picker.onClose();
        }}
      />
      {children}
      <IconButton
        className={isPinned ? "destinationPinned" : undefined}
        icon={isPinned ? PinFillGlyph : PinGlyph}
        label={`${isPinned ? "Открепить" : "Закрепить"} ${title}`}
        onClick={() => picker.toggleDestinationPin(key)}
      />
    </div>
  );
}
