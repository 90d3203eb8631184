import { useEffect, useState } from "react";
import { apiGetGroup } from "../../core/endpoints/startReads.ts";
import { apiGetSpaceGroup } from "../../core/endpoints/spaces.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { GroupMember } from "../../records/conversation.ts";
import type { SpaceGroupEntry } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { SpaceFacts } from "../page/useSpaceFacts.ts";

/** All members of a group, read again whenever its entry changes. Those read before stay meanwhile. */
export function useGroupMembers({ spaceId, isManager }: SpaceFacts, entry: SpaceGroupEntry | undefined) {
  const app = useApp();
  const [members, setMembers] = useState<readonly GroupMember[]>();
  const [failure, setFailure] = useState<{ entry: SpaceGroupEntry; text: string } | null>(null);
  const error = failure && failure.entry === entry ? failure.text : "";
  useEffect(() => {
    const token = currentLogin(app)?.accessToken;
    if (!entry || !token || error) return;
    const request = new AbortController();
    const { signal } = request;
    const { id } = entry.conversation;
    (isManager ? apiGetSpaceGroup(token, spaceId, id, signal) : apiGetGroup(token, id, signal)).then(
      (details) => signal.aborted || setMembers(details.members ?? []),
      (cause: unknown) =>
        signal.aborted || setFailure({ entry, text: describeFailure(cause, "Не удалось загрузить участников группы") }),
    );
    return () => request.abort();
  }, [app, spaceId, isManager, entry, error]);
  return { members, error, retry: () => setFailure(null) };
}
