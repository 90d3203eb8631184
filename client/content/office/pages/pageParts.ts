import { useEffect, useEffectEvent, useState, type RefObject } from "react";
import { apiGetSecurePreviewImage, apiGetSecurePreviewPage } from "../../../core/endpoints/attachments.ts";
import type { PreviewTextRun } from "../../../records/securePreview.ts";
import { acceptedToken } from "../../media/acceptedToken.ts";
import { useRetry } from "../useRetry.ts";

type Load<Part> = (token: string, endpoint: string, signal: AbortSignal) => Promise<Part>;

/** Whether the element is within this many pixels of what its scroller shows. */
export function useIsNear(ref: RefObject<HTMLElement | null>, margin: number): boolean {
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    const observer = new IntersectionObserver((entries) => setNear(Boolean(entries.at(-1)?.isIntersecting)), {
      root: element.closest(".scrolls"),
      rootMargin: `${margin}px 0px`,
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [ref, margin]);
  return isNear;
}

export function useSecurePreviewImage(endpoint: string, token: string, enabled: boolean): string | undefined {
  return usePagePart(enabled ? endpoint : undefined, token, loadImage);
}

export function usePageRuns(endpoint: string | undefined, token: string, enabled: boolean) {
  return usePagePart(enabled ? endpoint : undefined, token, loadRuns);
}

/** Holds the part only for as long as it has an endpoint. After a failure the page's placeholder stays. */
function usePagePart<Part>(endpoint: string | undefined, token: string, load: Load<Part>): Part | undefined {
  const [part, setPart] = useState<Part>();
  const { attempt, fail } = useRetry(token);
  const fetchPart = useEffectEvent((address: string, signal: AbortSignal) =>
    load(token, address, signal).then(
      (loaded) => signal.aborted || setPart(loaded),
      (error: unknown) => {
        if (signal.aborted) return;
        fail(error);
        void acceptedToken(token);
      },
    ),
  );
  useEffect(() => {
    if (!endpoint) return;
    const holding = new AbortController();
    void fetchPart(endpoint, holding.signal);
    return () => {
      holding.abort();
      setPart(undefined);
    };
  }, [endpoint, attempt]);
  return part;
}

async function loadImage(token: string, endpoint: string, signal: AbortSignal): Promise<string> {
  const image = await apiGetSecurePreviewImage(token, endpoint, signal);
  signal.throwIfAborted();
  const address = URL.createObjectURL(image);
  signal.addEventListener("abort", () => URL.revokeObjectURL(address));
  return address;
}

async function loadRuns(token: string, endpoint: string): Promise<PreviewTextRun[]> {
  return (await apiGetSecurePreviewPage(token, endpoint)).runs ?? [];
}
