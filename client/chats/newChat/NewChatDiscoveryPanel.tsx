import { useState } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { ArrowLeftGlyph, PhoneGlyph, SearchGlyph } from "../../look/icons/glyphs.ts";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { useSlice } from "../../runtime/context.ts";
import { MemberChips } from "../picker/MemberChips.tsx";
import { memberSelection } from "../picker/memberSelection.ts";
import { openPicker, type PickedFor } from "../picker/openPicker.ts";
import { DiscoveredUsers, PhoneNumberForm } from "./PhoneDiscovery.tsx";
import { UserSearchPanel } from "./UserSearchPanel.tsx";
import "./NewChatDiscoveryPanel.css";

/** Finds somebody to write to; while members are being picked, it takes a whole list of numbers for them. */
export function NewChatDiscoveryPanel({ onClose }: { onClose(): void }) {
  const [byNumber, setByNumber] = useState(false);
  const pickedFor = useSlice(openPicker, (picker) => picker.numbersFor);

  return (
    <Dialog className="newChat dialog-fullOnPhone" title="Контакты" closeLabel="Закрыть" onClose={onClose}>
      <p>Найдите знакомых</p>
      {!pickedFor && (
        <div className="newChatHeading">
          <h3>Новый чат</h3>
          <Button size="small" icon={byNumber ? SearchGlyph : PhoneGlyph} onClick={() => setByNumber(!byNumber)}>
            {byNumber ? "Поиск пользователей" : "Добавить по номеру"}
          </Button>
        </div>
      )}
      {byNumber || pickedFor ? (
        <>
          <PhoneNumberForm takesList={pickedFor !== null} />
          {pickedFor && <PickedList pickedFor={pickedFor} onDone={onClose} />}
          <DiscoveredUsers forGroup={pickedFor !== null} />
        </>
      ) : (
        <UserSearchPanel />
      )}
    </Dialog>
  );
}

const PLACES: Record<PickedFor, { name: string; confirmed: string }> = {
  group: { name: "группу", confirmed: "подтверждения создания или обновления группы" },
  space: { name: "пространство", confirmed: "подтверждения" },
};

function PickedList({ pickedFor, onDone }: { pickedFor: PickedFor; onDone: () => void }) {
  const members = useSlice(memberSelection, (state) => state.selectedGroupMembers);
  const { name, confirmed } = PLACES[pickedFor];
  return (
    <section className="newChatGroupList">
      <h3>Список на добавление в {name}</h3>
      <p>Эти контакты будут добавлены после {confirmed}.</p>
      {members.length > 0 ? (
        <MemberChips members={members} />
      ) : (
        <p>Выберите контакты ниже, и они попадут в список на добавление в {name}.</p>
      )}
      <Button icon={ArrowLeftGlyph} onClick={onDone}>
        К списку участников
      </Button>
    </section>
  );
}
