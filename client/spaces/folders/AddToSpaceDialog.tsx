import { useEffect, useState } from "react";
import { conversationAvatarSrc, userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { conversationSubtitle, conversationTitle } from "../../conversations/display/conversationTexts.ts";
import { queryMatcher } from "../../conversations/display/layoutTolerantQuery.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { entriesShowing } from "../../conversations/list/listIndexRules.ts";
import { addChatToSpace } from "../../conversations/spaceFolders/spaceFolderHandlers.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import type { DialogProps } from "../../frame/layout/lazyDialog.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import "./folders.css";

export function AddToSpaceDialog({ dialog: { entryId }, onClose }: DialogProps<"add-to-space">) {
  const app = useApp();
  const me = useUserFacts();
  const list = useSlice(conversationList, (state) => state);
  const [query, setQuery] = useState("");
  const { saving, error, run } = useFormRequest("Не удалось добавить чат в пространство");
  const chat = list.byId.get(entryId);
  useEffect(() => {
    if (!chat) onClose();
  }, [chat, onClose]);
  if (!chat) return null;

  const title = conversationTitle(chat, me);
  const places = entriesShowing(list, chat.open_conversation_id || chat.id).filter((entry) => !entry.hidden_from_space);
  const matches = queryMatcher(query);
  const found = me.spaces.filter((space) => matches(space.title));
  return (
    <Dialog
      className="addToSpace"
      title="Добавить в пространство"
      dismissible={!saving}
      onClose={onClose}
      footer={
        <Button variant="quiet" disabled={saving} onClick={onClose}>
          Отмена
        </Button>
      }
    >
      <ListRow
        start={<Avatar kind="dm" title={title} src={conversationAvatarSrc(chat, me)} />}
        title={title}
        subtitle={conversationSubtitle(chat, me)}
      />
      <p>Все участники пространства увидят этого собеседника в своём списке чатов, вашу переписку — нет.</p>
      <SearchField
        label="Поиск пространства"
        placeholder="Найти пространство"
        data-autofocus
        value={query}
        onChange={setQuery}
      />
      {error && <Banner variant="danger">{error}</Banner>}
      <ul aria-label="Пространства">
        {found.map((space) => {
          const isThere = places.some(({ space_id }) => space_id === space.id);
          return (
            <li key={space.id}>
              <ListRow
                start={<Avatar kind="space" title={space.title} src={userAvatarSrc(space, me)} />}
                title={space.title}
                subtitle={isThere ? "Уже добавлен" : "Пространство"}
                disabled={saving || isThere}
                onClick={() => void run(() => addChatToSpace(app, chat, space))}
              />
            </li>
          );
        })}
      </ul>
      {found.length === 0 && <p role="status">Пространства не найдены.</p>}
    </Dialog>
  );
}
