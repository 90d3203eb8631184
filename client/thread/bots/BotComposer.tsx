import { useEffect, useState } from "react";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { openGroupChanges } from "../../conversations/events/conversationActivity.ts";
import { apiGetBotComposer } from "../../core/endpoints/bots.ts";
import { lineFailure } from "../../frame/layout/FailureBoundary.tsx";
import { lazyView } from "../../frame/layout/lazyView.tsx";
import { realtimeLink } from "../../frame/realtime/realtimeLink.ts";
import type { BotComposerState } from "../../records/botKeyboard.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { ComposerFacts } from "../composerArea/composerFacts.ts";
import { latestBotMarkupMessageId } from "./botRules.ts";

const BotReplyKeyboard = lazyView(async () => (await import("./botViews.ts")).BotReplyKeyboard, null, lineFailure);

/** Asks what the chat's bots want of the composer. Mount it anew for each chat. */
export function BotComposer({ facts, onSent }: { facts: ComposerFacts; onSent: () => void }) {
  const app = useApp();
  const { conversationId } = facts;
  const connected = useSlice(realtimeLink, (link) => link.realtimeState === "connected");
  const groupRevision = useSlice(openGroupChanges, (changes) => changes.groupDetailsRevision);
  const markupId = useSlice(openConversation, (open) =>
    latestBotMarkupMessageId(open.openWindow.messages, conversationId),
  );
  const revision = `${groupRevision}:${markupId}`;
  const [loaded, setLoaded] = useState<(BotComposerState & { revision: string }) | null>(null);

  useEffect(() => {
    const login = currentLogin(app);
    if (!login || !connected) return;
    let isWanted = true;
    apiGetBotComposer(login.accessToken, conversationId).then(
      (state) => isWanted && setLoaded({ ...state, revision }),
      () => isWanted && setLoaded(null),
    );
    return () => void (isWanted = false);
  }, [app, conversationId, connected, revision]);

  if (!loaded?.keyboard && !loaded?.force) return null;
  return <BotReplyKeyboard facts={facts} state={loaded} isCurrent={loaded.revision === revision} onSent={onSent} />;
}
