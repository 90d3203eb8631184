import { type ComponentProps, useMemo } from "react";
import { lazyExtra } from "../../../../frame/layout/lazyView.tsx";
import { listCallEndpoints } from "../../../engine/participants/callEndpoints.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { useSteady } from "../model/useSteady.ts";

const AnnotationLayer = lazyExtra(async () => (await import("../../../drawing/drawingViews.ts")).AnnotationLayer);

type Layer = ComponentProps<typeof AnnotationLayer>;

/** Lies over what everybody sees, with the marks of all and the tools of this user. */
export function AnnotatedSurface(layer: Pick<Layer, "session" | "frame" | "sheet" | "pendingMarks">) {
  const { props, drawing } = useCallPanel();
  const people = useSteady(
    listCallEndpoints(props.call).map(({ user_id, livekit_identity, display_name, phone_hint }) => ({
      author: layer.sheet ? user_id : livekit_identity,
      name: display_name || phone_hint,
    })),
  );
  const names = useMemo(() => new Map(people.flatMap(({ author, name }) => (name ? [[author, name]] : []))), [people]);
  return (
    <AnnotationLayer
      {...layer}
      active={drawing.isDrawing}
      names={names}
      paletteContainer={drawing.paletteHost}
      onClose={() => drawing.setDrawing(false)}
    />
  );
}
