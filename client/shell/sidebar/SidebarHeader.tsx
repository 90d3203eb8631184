import { CallHelpButton } from "../../calls/screens/help/CallHelpButton.tsx";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useViewer } from "../../conversations/display/viewer.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { classNames } from "../../look/classNames.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ComposeGlyph, SparkleGlyph } from "../../look/icons/firstGlyphs.ts";
import { Tooltip } from "../../look/overlays/Tooltip.tsx";
import { useMenuButton } from "../../look/overlays/useMenuButton.ts";
import { useSlice } from "../../runtime/context.ts";
import { lazyMenu } from "../../frame/layout/lazyMenu.tsx";
import { navigation, type SidebarFilter } from "../../frame/navigation/navigationState.ts";
import { realtimeLink } from "../../frame/realtime/realtimeLink.ts";
import { useConnectivityIndicator } from "../../conversations/connectivity/useConnectivityIndicator.ts";

const SECTION_TITLES: Partial<Record<SidebarFilter, string>> = { calls: "Звонки", threads: "Треды", channel: "Каналы" };

const CreateMenu = lazyMenu(async () => (await import("./SidebarCreateMenu.tsx")).SidebarCreateMenu);

export function SidebarHeader() {
  const create = useMenuButton();
  const viewer = useViewer();
  const filter = useSlice(navigation, (place) => place.sidebarFilter);
  const scope = useSlice(navigation, (place) => place.sidebarScope);
  const { appConnectivityStatus, appConnectivityLabel, conversationListStatusLabel } = useConnectivityIndicator(
    useSlice(realtimeLink, (link) => link.realtimeStatus),
    useSlice(conversationList, (list) => list.conversationListStatus),
    "idle",
  );
  const connecting = appConnectivityStatus === "connecting";
  const space = scope?.kind === "space" ? viewer.spaces.find(({ id }) => id === scope.id) : undefined;
  return (
    <header className="sidebarHeader">
      {space ? (
        <Avatar kind="space" title={space.title} src={userAvatarSrc(space, viewer)} />
      ) : (
        <Tooltip text={appConnectivityLabel}>
          {(trigger) => (
            <span
              className={classNames("connectivity", connecting && "connectivity-connecting")}
              role="img"
              aria-label={appConnectivityLabel}
              tabIndex={0}
              {...trigger}
            >
              <SparkleGlyph size="small" />
            </span>
          )}
        </Tooltip>
      )}
      <div className="sidebarTitle">
        <h1>{space?.title ?? SECTION_TITLES[filter] ?? "Чаты"}</h1>
        <p aria-live="polite">{conversationListStatusLabel || (connecting ? appConnectivityLabel : "")}</p>
      </div>
      {filter === "calls" ? (
        <CallHelpButton />
      ) : (
        <IconButton icon={ComposeGlyph} label="Открыть меню создания" {...create.button} />
      )}
      {create.menu && <CreateMenu space={space} {...create.menu} />}
    </header>
  );
}
