import { useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import { isSameRecord } from "../../../records/sameRecord.ts";
import { ActiveSpeakerPlacement, followIdentities } from "./ActiveSpeakerPlacement.ts";

export interface SpeakerOrderingInput {
  /** Another value starts afresh. */
  session: string;
  identities: readonly string[];
  speaking: readonly string[];
  enabled: boolean;
  /** Whether anybody can be out of sight. */
  isSelective: boolean;
  firstRow: number;
  /** Who would be on screen in that order; the first `firstRow` of them stand in the first row. */
  visible(order: readonly string[], cameraOff: ReadonlySet<string>): readonly string[];
  protected(): ReadonlySet<string>;
}

export interface SpeakerOrdering {
  order: readonly string[];
  /** Those who stay on the stage even without a camera, because they speak or have just spoken. */
  cameraOff: ReadonlySet<string>;
}

const TICK_MS = 100;

export function useSpeakerOrdering(input: SpeakerOrderingInput): SpeakerOrdering {
  const { session, identities, speaking, enabled, firstRow } = input;
  const held = useRef<{ session: string; placement: ActiveSpeakerPlacement }>(null);
  const [published, publish] = useState({ order: identities, cameraOff: [] as readonly string[] });

  const tick = useEffectEvent(() => {
    if (held.current?.session !== session) held.current = { session, placement: new ActiveSpeakerPlacement() };
    const { placement } = held.current;
    const now = performance.now();
    placement.observe(now, identities, speaking);
    const cameraOff = identities.filter((identity) =>
      enabled ? placement.visibleWithoutCamera(identity, now) : published.cameraOff.includes(identity),
    );
    const qualified = placement.qualified(now);
    const visible = qualified.length > 0 ? input.visible(placement.order, new Set(cameraOff)) : [];
    // Asking who is protected looks at the page, so it waits until there is somebody to bring forward.
    if (qualified.some((identity) => !visible.includes(identity))) {
      const view = { visible: new Set(visible), slots: visible.slice(0, firstRow), protected: input.protected() };
      placement.place({ now, identities, speaking, firstRow, enabled, ...view });
    }
    const next = { order: placement.order, cameraOff };
    if (!isSameRecord(published, next)) publish(next);
  });

  // Nothing changes with time in a silent room, or on a stage that shows everybody.
  const isLively = enabled && input.isSelective && (speaking.length > 0 || published.cameraOff.length > 0);
  useEffect(() => {
    tick();
    if (!isLively) return;
    const timer = setInterval(tick, TICK_MS);
    return () => clearInterval(timer);
  }, [session, identities, speaking, isLively]);

  return useMemo(
    () => ({
      order: followIdentities(published.order, identities),
      cameraOff: new Set([...published.cameraOff, ...(enabled ? speaking : [])]),
    }),
    [published, identities, speaking, enabled],
  );
}
