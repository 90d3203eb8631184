import { useId, type FormEvent } from "react";
import { userAvatarSrc } from "../../../conversations/display/conversationAvatars.ts";
import { useUserFacts } from "../../../conversations/display/userFacts.ts";
import { Avatar } from "../../../core/avatars/Avatar.tsx";
import { normalizeProfilePhoto } from "../../../core/media/profilePhoto.ts";
import { usePreview } from "../../../core/media/usePreview.ts";
import { statusLine } from "../../../frame/status/statusLine.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { TextField } from "../../../look/controls/Field.tsx";
import { countOf } from "../../../look/plural.ts";
import { Card } from "../../../look/surfaces/Card.tsx";
import { ListRow } from "../../../look/surfaces/ListRow.tsx";
import type { Space } from "../../../records/space.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { EditPane } from "../../details/EditPane.tsx";
import { MemberChips } from "../../picker/MemberChips.tsx";
import { memberSelection } from "../../picker/memberSelection.ts";
import { newGroupForm } from "../groupState.ts";
import { PhotoPicker } from "../PhotoPicker.tsx";
import { handleCreateGroup } from "./groupCreation.ts";

const GROUP_TEXTS = {
  photo: "Фото группы",
  title: "Название группы",
  public: "Публичная группа для всех участников пространства",
  private: "Стандартная группа с ручным выбором участников",
  inFolder: "Группа будет видна в этой папке и скрыта из общего списка пространства.",
  into: "В группу",
  inside: "В группе",
  create: "Создать группу",
};
const CHANNEL_TEXTS = {
  photo: "Фото канала",
  title: "Название канала",
  public: "Канал для всех участников пространства",
  private: "Канал для выбранных участников",
  inFolder: "Канал будет виден в этой папке и скрыт из общего списка пространства.",
  into: "В канал",
  inside: "В канале",
  create: "Создать канал",
};

export function GroupSetupPage({ heading, space, onBack }: { heading: string; space?: Space; onBack: () => void }) {
  const app = useApp();
  const me = useUserFacts();
  const formId = useId();
  const form = useSlice(newGroupForm, (state) => state);
  const members = useSlice(memberSelection, (state) => state.selectedGroupMembers);
  const busy = useSlice(statusLine, (line) => line.busy);
  const preview = usePreview(form.newGroupAvatarDraft);
  const texts = form.newGroupIsChannel ? CHANNEL_TEXTS : GROUP_TEXTS;
  const title = form.newGroupTitle.trim();
  const folder = form.newGroupFolder;
  const isPublic = form.newGroupVisibility === "public";

  /** A picture that the server would refuse is refused now, while another can still be chosen. */
  async function choosePhoto(file: File) {
    const { status } = app.do;
    status.setErrorText("");
    const chosen = await status
      .whileBusy(() => normalizeProfilePhoto(file))
      .catch((error: unknown) => status.showError(error, "Не удалось подготовить изображение"));
    if (chosen) app.slice(newGroupForm).set({ newGroupAvatarDraft: chosen });
  }

  function submit(event: FormEvent) {
    event.preventDefault();
    if (title) void handleCreateGroup(app);
  }

  return (
    <EditPane
      title={heading}
      subtitle={
        isPublic
          ? "Задайте название и фото. Остальные участники получат доступ автоматически."
          : space
            ? "Задайте название. Участников можно добавить сейчас или позже."
            : "Задайте название. Группа будет вне пространств, без конференций."
      }
      backLabel="Назад к выбору участников"
      // The form would still be there after its group has been made, and make a second.
      onBack={() => busy || onBack()}
      footer={
        <Button type="submit" form={formId} variant="primary" size="large" wide busy={busy} disabled={!title}>
          {texts.create}
        </Button>
      }
    >
      <form id={formId} className="detailsColumn" onSubmit={submit}>
        <Card className="groupIdentity">
          <div>
            <PhotoPicker
              label={texts.photo}
              kind={form.newGroupIsChannel ? "channel" : "group"}
              title={title || heading}
              src={preview}
              disabled={busy}
              onFile={(file) => void choosePhoto(file)}
            />
            <small aria-hidden>{texts.photo}</small>
          </div>
          <TextField
            label={texts.title}
            placeholder="Например, Команда запуска"
            autoComplete="off"
            data-autofocus
            readOnly={busy}
            value={form.newGroupTitle}
            onChange={(event) => app.slice(newGroupForm).set({ newGroupTitle: event.target.value })}
          />
        </Card>
        {space && (
          <Card list heading={folder ? "Папка пространства" : "Пространство"} className="groupPlace">
            <ListRow
              start={<Avatar kind="space" title={space.title} src={userAvatarSrc(space, me)} />}
              title={folder?.title ?? space.title}
              subtitle={folder ? `Пространство «${space.title}». ${texts.inFolder}` : texts[form.newGroupVisibility]}
            />
          </Card>
        )}
        <Card list heading="Участники" className="groupMembersSummary">
          <p className="detailsNote">
            {isPublic
              ? `${texts.into} автоматически попадут все текущие и будущие участники пространства.`
              : `${texts.inside} будет ${countOf(members.length + 1, ["человек", "человека", "человек"])} вместе с вами.`}
          </p>
          {members.length > 0 && <MemberChips members={members} />}
        </Card>
      </form>
    </EditPane>
  );
}
