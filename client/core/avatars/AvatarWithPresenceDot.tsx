import { Avatar, type AvatarBadge, type AvatarProps } from "./Avatar.tsx";
import { isOnCall } from "./presenceRules.ts";

const ONLINE_DOT: AvatarBadge[] = [{ kind: "status-online" }];

/** Who is simply available shows a dot while online and nothing else; every other state shows its badge. */
export function AvatarWithPresenceDot({
  kind = "dm",
  status,
  ...avatar
}: Partial<Omit<AvatarProps, "badges" | "label">>) {
  if (status?.kind !== "available" || isOnCall(status)) return <Avatar kind={kind} status={status} {...avatar} />;
  return status.online ? (
    <Avatar kind={kind} badges={ONLINE_DOT} label="В сети" {...avatar} />
  ) : (
    <Avatar kind={kind} {...avatar} />
  );
}
