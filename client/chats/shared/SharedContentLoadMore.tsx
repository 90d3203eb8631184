import { useEffect, useRef } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import { findScrollParent } from "../details/findScrollParent.ts";
import type { OlderMedia } from "./MediaTimeline.tsx";

const REACH = "320px 0px";

/** The end of a list: asks for more when it comes near the screen, and says how that goes. */
export function SharedContentLoadMore({ hasMore, loading, error, onLoadMore }: OlderMedia & { error: string }) {
  const row = useRef<HTMLDivElement>(null);

  useEffect(() => {
    if (!row.current || !hasMore || loading || error) return;
    const watch = new IntersectionObserver(
      (entries) => {
        if (!entries.at(-1)?.isIntersecting) return;
        watch.disconnect();
        onLoadMore();
      },
      { root: findScrollParent(row.current), rootMargin: REACH },
    );
    watch.observe(row.current);
    return () => watch.disconnect();
  }, [hasMore, loading, error, onLoadMore]);

  return (
    <div ref={row} className="sharedLoadMore">
      {loading && (
        <p role="status">
          <Spinner />
          Загружаем материалы…
        </p>
      )}
      {error && <p role="alert">{error}</p>}
      {!loading && (hasMore || error) && (
        <Button variant={error ? undefined : "quiet"} onClick={onLoadMore}>
          {error ? "Повторить" : "Показать ещё"}
        </Button>
      )}
    </div>
  );
}
