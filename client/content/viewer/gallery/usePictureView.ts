import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type RefObject } from "react";
import type { Attachment } from "../../../records/message.ts";
import { statedRatio } from "../../media/mediaSize.ts";
import {
  captureScrollAnchor,
  clampViewerZoom,
  scrollForAnchor,
  VIEWER_MAX_ZOOM,
  zoomAfterWheel,
  type ScrollAnchor,
} from "../viewerRules.ts";

/** A little longer than the picture takes to reach its new size. */
const SETTLING_FRAMES = 14;

/** Zoom and rotation of the picture on the stage. Another item starts afresh. */
export function usePictureView(stage: RefObject<HTMLElement | null>, attachment: Attachment, isPicture: boolean) {
  const itemId = attachment.id;
  const ratio = statedRatio(attachment) ?? 1;
  const [view, setView] = useState({ itemId, zoom: 1, rotation: 0 });
  if (view.itemId !== itemId) setView({ itemId, zoom: 1, rotation: 0 });
  // In full view, a long screenshot is as thin as a thread: it grows until it is as wide as the screen.
  const maxZoom = Math.ceil(Math.max(VIEWER_MAX_ZOOM, 2 * ratio, 2 / ratio));
  const anchor = useRef<ScrollAnchor>(undefined);

  function zoomTo(asked: (zoom: number) => number) {
    if (!isPicture) return;
    if (stage.current) anchor.current ??= captureScrollAnchor(stage.current);
    setView((held) => ({ ...held, zoom: clampViewerZoom(asked(held.zoom), maxZoom) }));
  }

  // While the size changes, what was in the middle of the view is put back there in every frame.
  useLayoutEffect(() => {
    const area = stage.current;
    let request = 0;
    const keep = (framesLeft: number) => {
      if (!area || !anchor.current) return;
      area.scrollTo(scrollForAnchor(area, anchor.current));
      if (framesLeft > 0) request = requestAnimationFrame(() => keep(framesLeft - 1));
      else anchor.current = undefined;
    };
    keep(SETTLING_FRAMES);
    return () => cancelAnimationFrame(request);
  }, [stage, view]);

  const onWheel = useEffectEvent((event: WheelEvent) => {
    if (!isPicture || event.deltaY === 0) return;
    event.preventDefault();
    zoomTo((zoom) => zoomAfterWheel(zoom, event.deltaY));
  });
  useEffect(() => {
    const area = stage.current;
    const listening = new AbortController();
    area?.addEventListener("wheel", onWheel, { passive: false, signal: listening.signal });
    // A drag that begins while the picture still grows must not be pulled back.
    area?.addEventListener("pointerdown", () => (anchor.current = undefined), listening);
    return () => listening.abort();
  }, [stage]);

  return {
    zoom: view.zoom,
    rotation: view.rotation,
    maxZoom,
    setZoom: (zoom: number) => zoomTo(() => zoom),
    rotate: () => setView({ itemId, zoom: 1, rotation: (view.rotation + 90) % 360 }),
  };
}
