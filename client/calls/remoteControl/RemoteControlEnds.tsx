import { useEffect } from "react";
import type { RemoteControlSession } from "../../../shared/remoteControl/session.ts";
import { apiRemoteControlSessions } from "../../core/endpoints/rooms.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import { type ControlledScreen, RemoteControlLink, type RemoteControlStatus } from "./RemoteControlLink.ts";

export interface RemoteControl extends RemoteControlStatus {
  link: RemoteControlLink;
}

interface RemoteControlEndsProps extends ControlledScreen {
  /** Another object for another capture. */
  continuity: object;
  /** The same function for as long as the view stands. */
  onControl: (control: RemoteControl | null) => void;
}

/** Keeps the shared screen joined to remote control, however the call is shown. */
export function RemoteControlEnds(props: RemoteControlEndsProps) {
  const { room, contextId, hostIdentity, trackSid, continuity, onControl } = props;
  const app = useApp();
  useEffect(() => {
    const link = new RemoteControlLink(
      { room, contextId, hostIdentity, trackSid },
      {
        api: (suffix, method, body) =>
          apiRemoteControlSessions<RemoteControlSession>(currentLogin(app)?.accessToken ?? "", suffix, method, body),
        onStatus: (status) => onControl({ ...status, link }),
      },
    );
    return () => {
      link.close();
      onControl(null);
    };
  }, [app, room, contextId, hostIdentity, trackSid, continuity, onControl]);
  return null;
}
