import { useState } from "react";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { Button } from "../../look/controls/Button.tsx";
import { ArrowLeftGlyph, PhoneGlyph, SearchGlyph } from "../../look/icons/glyphs.ts";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { groupDetailsState } from "../group/groupState.ts";
import { isPublicSpaceGroup } from "../group/groupRights.ts";
import { MemberChips } from "../picker/MemberChips.tsx";
import { memberSelection } from "../picker/memberSelection.ts";
import { DiscoveredUsers, PhoneNumberForm } from "./PhoneDiscovery.tsx";
import { UserSearchPanel } from "./UserSearchPanel.tsx";
import "./NewChatOverlay.css";

/** Finds somebody to write to; while members are being picked, it takes a whole list of numbers for the group. */
export function NewChatOverlay() {
  const { newChat } = useApp().do;
  const [byNumber, setByNumber] = useState(false);
  const showGroupSelection = useIsPickingPeople();

  return (
    <Dialog className="newChat dialog-fullOnPhone" title="Контакты" closeLabel="Закрыть" onClose={newChat.closeNewChat}>
      <p>Найдите знакомых</p>
      <div className="newChatHeading">
        <h3>Новый чат</h3>
        {!showGroupSelection && (
          <Button size="small" icon={byNumber ? SearchGlyph : PhoneGlyph} onClick={() => setByNumber(!byNumber)}>
            {byNumber ? "Поиск пользователей" : "Добавить по номеру"}
          </Button>
        )}
      </div>
      {byNumber || showGroupSelection ? (
        <>
          <PhoneNumberForm takesList={showGroupSelection} />
          {showGroupSelection && <GroupList onDone={newChat.closeNewChat} />}
          <DiscoveredUsers forGroup={showGroupSelection} />
        </>
      ) : (
        <UserSearchPanel />
      )}
    </Dialog>
  );
}

/** Nobody is added to a public group by hand but an agent, and agents have no numbers. */
function useIsPickingPeople(): boolean {
  const page = useSlice(navigation, (place) => place.detailsPanel?.type);
  const group = useSlice(groupDetailsState, (state) => state.groupDetails?.conversation);
  return page === "group-create-members" || (page === "group-add-members" && !(group && isPublicSpaceGroup(group)));
}

function GroupList({ onDone }: { onDone: () => void }) {
  const members = useSlice(memberSelection, (state) => state.selectedGroupMembers);
  return (
    <section className="newChatGroupList">
      <h3>Список на добавление в группу</h3>
      <p>Эти контакты будут добавлены после подтверждения создания или обновления группы.</p>
      {members.length > 0 ? (
        <MemberChips members={members} />
      ) : (
        <p>Выберите контакты ниже, и они попадут в список на добавление в группу.</p>
      )}
      <Button icon={ArrowLeftGlyph} onClick={onDone}>
        К списку участников
      </Button>
    </section>
  );
}
