import { useId, type ReactNode, type Ref } from "react";
import {
  avatarKindOf,
  conversationAvatarSrc,
  spaceAvatarSrc,
} from "../../../conversations/display/conversationAvatars.ts";
import { participantsCountLabel } from "../../../conversations/display/conversationTexts.ts";
import { useUserFacts } from "../../../conversations/display/userFacts.ts";
import { Avatar } from "../../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../../core/avatars/avatarLookRules.ts";
import { useTitleEditing } from "../../../frame/forms/useTitleEditing.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { FieldError } from "../../../look/controls/Field.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import {
  ArrowLeftGlyph,
  CheckGlyph,
  CloseGlyph,
  PencilGlyph,
  PersonAddGlyph,
  SpeechGlyph,
} from "../../../look/icons/glyphs.ts";
import type { ConversationSummary } from "../../../records/conversation.ts";
import { useApp } from "../../../runtime/context.ts";
import { clearMemberSelection } from "../../picker/memberSelection.ts";
import { entranceLabel } from "../groupRights.ts";
import { PhotoPicker } from "../PhotoPicker.tsx";
import type { GroupFacts } from "./GroupFacts.ts";
import "../../details/placeHero.css";

interface GroupHeroProps {
  ref: Ref<HTMLDivElement>;
  group: GroupFacts;
  menu: ReactNode;
  onOpenChat: () => void;
}

export function GroupHero({ ref, group: { chat, memberCount, rights, busy }, menu, onOpenChat }: GroupHeroProps) {
  const app = useApp();
  const me = useUserFacts();
  const errorId = useId();
  const { editing, toggleRef, start, stop, save, field } = useTitleEditing(
    chat.title ?? "",
    app.do.groupActions.renameGroup,
  );
  const isChannel = chat.type === "channel";
  const whose = isChannel ? "канала" : "группы";
  const title = chat.title || "Группа";
  const kind = avatarKindOf(chat, me);
  const avatarSrc = conversationAvatarSrc(chat, me);
  const entrance = entranceLabel(chat);
  const isBlank = editing && field.value.trim() === "";

  function addMembers() {
    clearMemberSelection(app);
    app.do.navigation.openDetailsPanel({ type: "group-add-members", conversationId: chat.id });
  }

  return (
    <div ref={ref} className="placeHero canvas" data-tone={avatarTone(title, kind)}>
      <div className="placeBar">
        <IconButton icon={ArrowLeftGlyph} label="Назад к чату" onClick={app.do.navigation.closeDetailsPanel} />
        {editing && <IconButton icon={CloseGlyph} label="Отменить редактирование" disabled={busy} onClick={stop} />}
        {/* An edit outlives the right to it, so that the typed text is not lost without a word. */}
        {(editing || rights.manageSettings) && (
          <Button
            ref={toggleRef}
            variant={editing ? "primary" : "quiet"}
            icon={editing ? CheckGlyph : PencilGlyph}
            disabled={busy || isBlank}
            onClick={editing ? save : start}
          >
            {editing ? "Сохранить" : "Редактировать"}
          </Button>
        )}
        {menu}
      </div>
      {editing ? (
        <>
          <PhotoPicker
            label={`Фото ${whose}`}
            kind={kind}
            title={title}
            src={avatarSrc}
            disabled={busy}
            onFile={(file) => void app.do.groupActions.updateGroupPhoto(file)}
          />
          <input
            className="input"
            aria-label={`Название ${whose}`}
            aria-invalid={isBlank || undefined}
            aria-describedby={isBlank ? errorId : undefined}
            {...field}
          />
          {isBlank && <FieldError id={errorId}>Введите название {whose}.</FieldError>}
        </>
      ) : (
        <>
          <Avatar kind={kind} title={title} src={avatarSrc} />
          <h2 tabIndex={-1}>{title}</h2>
        </>
      )}
      <p>{`${isChannel ? "Канал" : "Группа"} · ${participantsCountLabel(memberCount)}`}</p>
      {chat.space_title && (
        <div className="placeSpace">
          <Avatar kind="space" title={chat.space_title} src={spaceAvatarSrc(chat, me)} />
          <span>
            <b>{chat.space_title}</b>
            {visibilityText(chat)}
          </span>
        </div>
      )}
      <div className="placeActions">
        {entrance && (
          <Button variant="primary" icon={SpeechGlyph} disabled={busy} onClick={onOpenChat}>
            {entrance}
          </Button>
        )}
        {rights.manageMembers && (
          <Button icon={PersonAddGlyph} disabled={busy} onClick={addMembers}>
            Добавить участника
          </Button>
        )}
      </div>
    </div>
  );
}

function visibilityText({ type, space_group_visibility: visibility }: ConversationSummary): string {
  if (visibility === "public") return type === "channel" ? " · Все участники пространства" : " · Публичная группа";
  if (visibility === "private") return type === "channel" ? " · Выбранные участники" : " · Стандартная группа";
  return "";
}
