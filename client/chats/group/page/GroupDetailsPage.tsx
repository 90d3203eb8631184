import { useState } from "react";
import { conversationAvatarSrc } from "../../../conversations/display/conversationAvatars.ts";
import { memberCountText } from "../../../conversations/display/conversationTexts.ts";
import { useViewer } from "../../../conversations/display/viewer.ts";
import { Tabs } from "../../../look/controls/Tabs.tsx";
import { Card } from "../../../look/surfaces/Card.tsx";
import { useApp } from "../../../runtime/context.ts";
import { ChannelMigrationDialog } from "../../channel/ChannelMigrationDialog.tsx";
import { DetailsStickyHeader } from "../../details/DetailsStickyHeader.tsx";
import { EditPane } from "../../details/EditPane.tsx";
import { useCollapsingDetailsHeader } from "../../details/useCollapsingDetailsHeader.ts";
import { GroupCare } from "./GroupCare.tsx";
import { GroupExitDialog } from "./GroupExitDialog.tsx";
import type { GroupFacts } from "./GroupFacts.ts";
import { GroupHero } from "./GroupHero.tsx";
import { GroupMenu, type GroupQuestion } from "./GroupMenu.tsx";
import { GROUP_TABS } from "./groupTabs.ts";
import "./GroupDetailsPage.css";

export function GroupDetailsPage({ group }: { group: GroupFacts }) {
  const { navigation, opening } = useApp().do;
  const viewer = useViewer();
  const { chat, memberCount, rights } = group;
  const { heroRef, collapsed, showHero } = useCollapsingDetailsHeader();
  const [question, ask] = useState<GroupQuestion | null>(null);
  const [transferring, setTransferring] = useState(false);
  const openChat = () => void opening.openListConversation(chat.id);
  const dismiss = () => ask(null);

  return (
    <EditPane title={chat.type === "channel" ? "Данные канала" : "Данные группы"} hideHeader>
      <DetailsStickyHeader
        visible={collapsed}
        title={chat.title || "Группа"}
        subtitle={[memberCountText(memberCount), chat.space_title].filter(Boolean).join(" · ")}
        kind="group"
        avatarSrc={conversationAvatarSrc(chat, viewer)}
        action="В чат"
        disabled={group.busy}
        onBack={navigation.closeDetailsPanel}
        onTop={showHero}
        onAction={openChat}
      />
      <GroupHero
        ref={heroRef}
        group={group}
        menu={<GroupMenu group={group} onAsk={ask} onTransfer={() => setTransferring(!transferring)} />}
        onOpenChat={openChat}
      />
      <div className="detailsColumn placeColumn">
        <GroupCare
          group={group}
          transferring={transferring && rights.transferOwnership}
          onTransferEnd={() => {
            setTransferring(false);
            showHero();
          }}
          onLeave={() => ask("leave")}
        />
        <GroupContent group={group} />
      </div>
      {question === "convert" && <ChannelMigrationDialog onClose={dismiss} />}
      {question && question !== "convert" && <GroupExitDialog chat={chat} action={question} onClose={dismiss} />}
    </EditPane>
  );
}

function GroupContent({ group }: { group: GroupFacts }) {
  const [activeId, setActiveId] = useState(GROUP_TABS[0].id);
  const active = GROUP_TABS.find(({ id }) => id === activeId) ?? GROUP_TABS[0];
  const options = GROUP_TABS.map(({ id, label, Count }) => ({
    value: id,
    label: (
      <>
        {label}
        <small>
          <Count group={group} />
        </small>
      </>
    ),
  }));
  return (
    <Card className="placeContent">
      <Tabs
        counted
        label={group.chat.type === "channel" ? "Контент канала" : "Контент группы"}
        options={options}
        value={active.id}
        onChange={setActiveId}
      />
      <div role="tabpanel" aria-label={active.label}>
        <active.Panel group={group} />
      </div>
    </Card>
  );
}
