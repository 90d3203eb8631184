import { useEffect, useRef, useState } from "react";
import {
  layoutTolerantQueryVariants,
  matchesQueryVariants,
} from "../../../conversations/display/layoutTolerantQuery.ts";
import { Avatar } from "../../../core/avatars/Avatar.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { SearchField } from "../../../look/controls/SearchField.tsx";
import {
  CheckGlyph,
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
  const found = destinations.filter(({ title }) => matchesQueryVariants(title, variants));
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
                  <DestinationRow key={destination.key} destination={destination} {...picker} />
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

function DestinationRow({ destination, ...picker }: PickerProps & { destination: PhoneDestination }) {
  const { key, kind, title, subtitle, avatarUrl, unreadCount } = destination;
  const isSelected = key === picker.selectedKey;
  const isPinned = picker.pinnedKeys.includes(key);
  return (
    <div className="destinationRow">
      <ListRow
        aria-label={`Выбрать ${title}`}
        aria-current={isSelected ? "page" : undefined}
        icon={kind === "folder" ? FolderGlyph : undefined}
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
      <IconButton
        className={isPinned ? "destinationPinned" : undefined}
        icon={isPinned ? PinFillGlyph : PinGlyph}
        label={`${isPinned ? "Открепить" : "Закрепить"} ${title}`}
        onClick={() => picker.toggleDestinationPin(key)}
      />
    </div>
  );
}
