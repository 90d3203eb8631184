import { useEffect, useEffectEvent, useState } from "react";
import { apiListPolls } from "../../core/endpoints/polls.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import { followPolls } from "./followPolls.ts";
import { type PollPages, readNextPollPage, rereadPollPages } from "./readPollPages.ts";

interface Pager extends PollPages {
  /** The load under way. Each is an object of its own. */
  readonly load: { readonly fromHead: boolean } | null;
  readonly refreshQueued: boolean;
  readonly error: string;
}

const NOTHING: PollPages = { messages: [], cursor: "" };

/** One list: mount it anew for another chat or status. */
export function usePollMessagesPager(conversationId: string, status: string) {
  const app = useApp();
  const [pager, setPager] = useState<Pager>({ ...NOTHING, load: null, refreshQueued: false, error: "" });
  const { load } = pager;

  const read = useEffectEvent((fromHead: boolean) => {
    const page = (cursor: string) => apiListPolls(currentLogin(app)?.accessToken ?? "", conversationId, status, cursor);
    return fromHead ? rereadPollPages(page, pager.messages) : readNextPollPage(page, pager);
  });

  useEffect(() => {
    if (!load) return;
    let isWanted = true;
    function finish(outcome: Partial<Pager>) {
      if (!isWanted) return;
      setPager((held) => {
        const idle = { ...held, ...outcome, load: null, refreshQueued: false };
        return held.refreshQueued ? refreshing(idle) : idle;
      });
    }
    read(load.fromHead).then(finish, (failure: unknown) => {
      const error = describeFailure(failure, "Не удалось загрузить опросы");
      finish({ error, ...(hasErrorStatus(failure, 403, 404) && NOTHING) });
    });
    return () => void (isWanted = false);
  }, [load]);

  useEffect(() => {
    const shown = new AbortController();
    followPolls(app, conversationId, () => setPager(refreshing), shown.signal);
    return () => shown.abort();
  }, [app, conversationId]);

  return {
    ...pager,
    busy: load !== null,
    refresh: () => setPager(refreshing),
    loadMore: () => setPager((held) => (held.load ? held : { ...held, load: { fromHead: false }, error: "" })),
  };
}

function refreshing(held: Pager): Pager {
  return held.load ? { ...held, refreshQueued: true } : { ...held, load: { fromHead: true }, error: "" };
}
