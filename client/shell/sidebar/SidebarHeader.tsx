import { CallHelpButton } from "../../calls/screens/help/CallHelpButton.tsx";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { useScopeTarget } from "../../conversations/spaceFolders/spaceFolders.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { classNames } from "../../look/classNames.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ComposeGlyph, SparkleGlyph } from "../../look/icons/glyphs.ts";
import { Tooltip } from "../../look/overlays/Tooltip.tsx";
import { useMenuButton } from "../../look/overlays/useMenuButton.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { lazyMenu } from "../../frame/layout/lazyMenu.tsx";
import { lazyExtra } from "../../frame/layout/lazyView.tsx";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { realtimeLink } from "../../frame/realtime/realtimeLink.ts";
import { useConnectivityIndicator } from "../../conversations/connectivity/useConnectivityIndicator.ts";
import { SECTIONS } from "../rail/sections.ts";

const CreateMenu = lazyMenu(async () => (await import("./SidebarCreateMenu.tsx")).SidebarCreateMenu);
const SpaceTint = lazyExtra(async () => (await import("../../spaces/tint/SpaceTint.tsx")).SpaceTint);

export function SidebarHeader() {
  const { spaces } = useApp().do;
  const create = useMenuButton();
  const me = useUserFacts();
  const filter = useSlice(navigation, (place) => place.sidebarFilter);
  const { spaceId, folder } = useScopeTarget() ?? {};
  const { appConnectivityStatus, appConnectivityLabel, conversationListStatusLabel } = useConnectivityIndicator(
    useSlice(realtimeLink, (link) => link.realtimeStatus),
    useSlice(conversationList, (list) => list.conversationListStatus),
    "idle",
  );
  const connecting = appConnectivityStatus === "connecting";
  const space = me.spaces.find(({ id }) => id === spaceId);
  const section = SECTIONS.find((known) => known.filter === filter);
  const title = space && folder ? `${space.title}: ${folder.title}` : (space?.title ?? section?.title ?? "Чаты");
  const spacePhoto = space && userAvatarSrc(space, me);
  return (
    <header className="sidebarHeader">
      {space ? (
        <Avatar kind="space" title={space.title} src={spacePhoto} />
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
        <h1>
          {space ? (
            <button
              type="button"
              className="sidebarPlace"
              title={title}
              onClick={() => spaces.openSpaceSettings(space.id)}
            >
              {title}
            </button>
          ) : (
            title
          )}
        </h1>
        <p aria-live="polite">{conversationListStatusLabel || (connecting ? appConnectivityLabel : "")}</p>
      </div>
      {filter === "calls" ? (
        <CallHelpButton />
      ) : (
        <IconButton icon={ComposeGlyph} label="Открыть меню создания" {...create.button} />
      )}
      {create.menu && <CreateMenu space={space} folder={folder} {...create.menu} />}
      {spacePhoto && <SpaceTint src={spacePhoto} />}
    </header>
  );
}
