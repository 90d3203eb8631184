import { spaceList } from "../../../conversations/list/conversationList.ts";
import type { DetailsPanel } from "../../../frame/navigation/navigationState.ts";
import { ChevronRightGlyph, GlobeGlyph, LockGlyph } from "../../../look/icons/glyphs.ts";
import { Card } from "../../../look/surfaces/Card.tsx";
import { ListRow } from "../../../look/surfaces/ListRow.tsx";
import { announce } from "../../../runtime/announce.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { EditPane } from "../../details/EditPane.tsx";
import { ASK_FOR_ANYBODY, ASK_FOR_SPACE_MEMBER, MemberPickerPage } from "../../picker/MemberPickerPage.tsx";
import { usePickerCandidates } from "../../picker/usePickerCandidates.ts";
import { newGroupForm } from "../groupState.ts";
import { selectGroupSpaceType } from "./groupCreation.ts";
import { GroupSetupPage } from "./GroupSetupPage.tsx";
import "./GroupCreationPage.css";

type Step = "group-create-space-type" | "group-create-members" | "group-create-setup";

/** The steps to a new group or channel: its type (only in a space), its members, its name and photo. */
export function GroupCreationPage({ panel }: { panel: DetailsPanel<Step> }) {
  const { navigation } = useApp().do;
  const spaceId = useSlice(newGroupForm, (form) => form.newGroupSpaceId);
  const channel = useSlice(newGroupForm, (form) => form.newGroupIsChannel);
  const isPublic = useSlice(newGroupForm, (form) => form.newGroupVisibility === "public");
  const space = useSlice(spaceList, ({ spaces }) => spaces.find(({ id }) => id === spaceId));
  const title = channel ? "Новый канал" : "Новая группа";
  const to = (type: Step) => () => navigation.openDetailsPanel({ type });

  switch (panel.type) {
    case "group-create-space-type":
      return <GroupTypePickerPage channel={channel} spaceTitle={space?.title || "Пространство"} />;
    case "group-create-members":
      return (
        <MembersStep
          title={title}
          spaceId={spaceId}
          onBack={spaceId ? to("group-create-space-type") : navigation.closeDetailsPanel}
          onConfirm={to("group-create-setup")}
        />
      );
    case "group-create-setup":
      return (
        <GroupSetupPage
          heading={title}
          space={space}
          onBack={to(isPublic ? "group-create-space-type" : "group-create-members")}
        />
      );
  }
}

function GroupTypePickerPage({ channel, spaceTitle }: { channel: boolean; spaceTitle: string }) {
  const app = useApp();
  const origin = useSlice(newGroupForm, (form) => form.returnToSpaceDetails);
  const question = channel ? "Выберите, кому будет доступен канал" : "Выберите, как должна работать группа";
  return (
    <EditPane
      title={channel ? "Участники канала" : "Тип группы в пространстве"}
      subtitle={`${question} в пространстве «${spaceTitle}».`}
      backLabel="Назад"
      onBack={origin ? () => announce(app, "spacePageWanted", origin) : undefined}
    >
      <div className="detailsColumn">
        <Card list className="groupTypes">
          <ListRow
            icon={GlobeGlyph}
            title={channel ? "Все участники пространства" : "Публичная"}
            subtitle={`${channel ? "Доступен" : "Доступна"} всем текущим и будущим участникам пространства.`}
            end={<ChevronRightGlyph size="small" />}
            onClick={() => selectGroupSpaceType(app, "public")}
          />
          <ListRow
            icon={LockGlyph}
            title={channel ? "Выбранные участники" : "Стандартная"}
            subtitle="Состав участников выбирается вручную перед созданием."
            end={<ChevronRightGlyph size="small" />}
            onClick={() => selectGroupSpaceType(app, "private")}
          />
        </Card>
        <p className="detailsNote">
          {channel
            ? "Публикации доступны администраторам. Участники могут читать и комментировать."
            : "Публичная группа доступна всем участникам пространства. Стандартная группа собирается вручную."}
        </p>
      </div>
    </EditPane>
  );
}

interface MembersStepProps {
  title: string;
  spaceId: string | undefined;
  onBack: () => void;
  onConfirm: () => void;
}

function MembersStep({ spaceId, ...page }: MembersStepProps) {
  return (
    <MemberPickerPage
      {...usePickerCandidates(spaceId)}
      {...page}
      subtitle="Выберите участников"
      numbersFor="group"
      confirmLabel="Далее"
      allowEmptyConfirm
      emptyTitle={spaceId ? "Пока нет участников" : "Пока нет контактов"}
      emptyDescription={spaceId ? ASK_FOR_SPACE_MEMBER : ASK_FOR_ANYBODY}
    />
  );
}
