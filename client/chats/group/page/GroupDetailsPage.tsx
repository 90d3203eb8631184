import { useState } from "react";
import { avatarKindOf, conversationAvatarSrc } from "../../../conversations/display/conversationAvatars.ts";
import { participantsCountLabel } from "../../../conversations/display/conversationTexts.ts";
import { useUserFacts } from "../../../conversations/display/userFacts.ts";
import { Card } from "../../../look/surfaces/Card.tsx";
import { useApp } from "../../../runtime/context.ts";
import { ChannelMigrationDialog } from "../../channel/ChannelMigrationDialog.tsx";
import { ChannelSettingsForm } from "../../channel/ChannelSettingsPage.tsx";
import { SharedContentTabs } from "../../details/SharedContentTabs.tsx";
import { DetailsStickyHeader } from "../../details/DetailsStickyHeader.tsx";
import { EditPane } from "../../details/EditPane.tsx";
import { useCollapsingDetailsHeader } from "../../details/useCollapsingDetailsHeader.ts";
import { SharedContentProvider } from "../../shared/SharedContentProvider.tsx";
import { entranceLabel } from "../groupRights.ts";
import { GroupCare } from "./GroupCare.tsx";
import { GroupExitDialog } from "./GroupExitDialog.tsx";
import type { GroupFacts } from "./GroupFacts.ts";
import { GroupHero } from "./GroupHero.tsx";
import { GroupMenu, type GroupQuestion } from "./GroupMenu.tsx";
import { GROUP_TABS } from "./groupTabs.tsx";
import { MembersTab } from "./MembersTab.tsx";
import "./GroupDetailsPage.css";

export function GroupDetailsPage({ group }: { group: GroupFacts }) {
  const { navigation, opening, groupActions } = useApp().do;
  const me = useUserFacts();
  const { chat, memberCount, rights } = group;
  const { heroRef, collapsed, showHero } = useCollapsingDetailsHeader();
  const [question, ask] = useState<GroupQuestion | null>(null);
  const [wantsTransfer, setTransferring] = useState(false);
  const transferring = wantsTransfer && rights.transferOwnership;
  const openChat = () =>
    void (chat.management_only ? groupActions.joinSpaceChatSelf() : opening.openListConversation(chat.id));
  const entrance = entranceLabel(chat);
  const dismiss = () => ask(null);

  function endTransfer() {
    setTransferring(false);
    showHero();
  }

  return (
    <EditPane
      title={chat.type === "channel" ? "Данные канала" : "Данные группы"}
      hideHeader
      onBack={transferring ? endTransfer : undefined}
    >
      <DetailsStickyHeader
        visible={collapsed}
        title={chat.title || "Группа"}
        subtitle={[participantsCountLabel(memberCount), chat.space_title].filter(Boolean).join(" · ")}
        kind={avatarKindOf(chat, me)}
        avatarSrc={conversationAvatarSrc(chat, me)}
        action={entrance || "К информации"}
        disabled={group.busy}
        onBack={navigation.closeDetailsPanel}
        onTop={showHero}
        onAction={entrance ? openChat : showHero}
      />
      <GroupHero
        ref={heroRef}
        group={group}
        menu={<GroupMenu group={group} onAsk={ask} onTransfer={() => setTransferring(!transferring)} />}
        onOpenChat={openChat}
      />
      <div className="detailsColumn placeColumn">
        {/* In a chat of one's own, they are in its menu. */}
        {chat.management_only && chat.channel && chat.capabilities?.can_manage && (
          <Card list heading="Публикации и комментарии">
            <ChannelSettingsForm channelId={chat.id} channel={chat.channel} />
          </Card>
        )}
        <GroupCare group={group} transferring={transferring} onTransferEnd={endTransfer} onLeave={() => ask("leave")} />
        {chat.management_only ? (
          <Card list heading="Участники">
            <MembersTab group={group} />
          </Card>
        ) : (
          <GroupContent group={group} />
        )}
      </div>
      {question === "convert" && <ChannelMigrationDialog onClose={dismiss} />}
      {question && question !== "convert" && <GroupExitDialog chat={chat} action={question} onClose={dismiss} />}
    </EditPane>
  );
}

function GroupContent({ group }: { group: GroupFacts }) {
  const tabs = GROUP_TABS.map(({ id, label, Count, Panel }) => ({
    id,
    label,
    count: <Count group={group} />,
    panel: <Panel group={group} />,
  }));
  return (
    <SharedContentProvider conversationId={group.chat.id}>
      <SharedContentTabs label={group.chat.type === "channel" ? "Контент канала" : "Контент группы"} tabs={tabs} />
    </SharedContentProvider>
  );
}
