/*
 * Shows the photo on a zoomable stage and turns pointer input into changes of the work in hand. A
 * press is first offered to the panning of usePhotoStageZoom; if that declines, beginDrag supplies
 * a moveTo function, which later moves apply to the held recipe through setWork until the release
 * drops it. Pointer positions go from client pixels to fractions of the box and then, by the
 * recipe on screen, to points of the source picture. The edited picture is painted on two canvases
 * from that same recipe.
 */
import { type CSSProperties, type PointerEvent, type ReactNode, useLayoutEffect, useMemo, useRef } from "react";
import { drawMediaImage, drawMediaMarks } from "../../core/media/editDrawing.ts";
import { editOutputSize, viewToSourcePoint } from "../../core/media/editGeometry.ts";
import { type Crop, defaultEditRecipe, type ImageEditRecipe } from "../../core/media/editRecipe.ts";
import { newMediaId } from "../../core/media/fileEditMeta.ts";
import type { DecodedImage } from "../../core/media/mediaImage.ts";
import { Stepper } from "../../look/controls/Stepper.tsx";
import { bounded } from "./cropRules.ts";
import { beginDrag, type Drag } from "./toolRules.ts";
import { MAX_ZOOM, usePhotoStageZoom } from "./usePhotoStageZoom.ts";
import type { PhotoTools } from "./usePhotoTools.ts";
import "./PhotoWindow.css";

interface PhotoWindowProps {
  picture: DecodedImage | null;
  /** Shown while no tool is in hand. */
  recipe: ImageEditRecipe;
  tools: PhotoTools;
  locked: boolean;
  /** What the bar says about the picture. */
  heading: ReactNode;
  /** Stands on the stage while there is no picture. */
  children: ReactNode;
}

const ZOOM_STEP = 0.5;
const HANDLE_REACH_PX = 18;
const STAGE_HINT = "Колесо или щипок — масштаб. Перетаскивание — перемещение; в инструменте удерживайте пробел.";

/** The picture on its stage: zoomed, moved about, and worked on with the tool in hand. */
export function PhotoWindow({ picture, recipe, tools, locked, heading, children }: PhotoWindowProps) {
  const { work, brush, setWork } = tools;
  const stage = useRef<HTMLDivElement>(null);
  const box = useRef<HTMLDivElement>(null);
  // Set from press to release of a tool drag and undefined otherwise. A ref, because the next move
  // must see it at once and no render depends on it.
  const dragTo = useRef<Drag["moveTo"]>(undefined);
  const enabled = picture !== null && !locked;
  const { zoom, panning, zoomTo, reset, start, move, end } = usePhotoStageZoom(stage, box, enabled);
  // This is also the recipe by which sourcePoint converts back, so what is drawn and where the
  // pointer lands cannot drift apart.
  const shown = useShownRecipe(work?.recipe ?? recipe, work?.tool === "crop");
  const size = picture && editOutputSize(picture, shown);

  // Fractions are held within 0 to 1, so a drag past the edge stays on it. With a frame at x 100
  // and 400 wide, clientX 300 gives 0.5, while 600 gives 1.25 and is cut to 1.
  function sourcePoint({ clientX, clientY }: PointerEvent, frame: DOMRect) {
    const point = { x: bounded((clientX - frame.x) / frame.width), y: bounded((clientY - frame.y) / frame.height) };
    return viewToSourcePoint(point, shown);
  }

  function press(event: PointerEvent) {
    // start comes first in the condition, so it sees presses that the later checks turn away, such
    // as those made with no tool in hand. When it returns true the press is its own and no tool
    // drag begins.
    if (start(event, work !== null) || !enabled || !work || event.button !== 0 || !event.isPrimary) return;
    // A corner of the crop at the edge of the picture is often taken from just outside it.
    if (!box.current || (work.tool !== "crop" && !box.current.contains(event.target as Node))) return;
    const frame = box.current.getBoundingClientRect();
    // Turns the reach into fractions of the box, so it stays 18 pixels on the screen at any box
    // size: a box of 600 by 300 gives 0.03 and 0.06.
    const reach = { width: HANDLE_REACH_PX / frame.width, height: HANDLE_REACH_PX / frame.height };
    const drag = beginDrag(work, { point: sourcePoint(event, frame), reach, picture, brush, id: newMediaId() });
    // With the pointer captured, moves and the release still arrive here after it has left the
    // stage.
    event.currentTarget.setPointerCapture(event.pointerId);
    dragTo.current = drag.moveTo;
    setWork(drag.work);
  }

  function drag(event: PointerEvent) {
    move(event);
    const moveTo = dragTo.current;
    if (!moveTo || !enabled || !box.current || !event.isPrimary) return;
    // The box is measured again for each move, since its size or place may have changed after the
    // press.
    const point = sourcePoint(event, box.current.getBoundingClientRect());
    // Works from the held value, not the rendered one, so moves that arrive between two renders
    // build on each other. If the work has been closed meanwhile, it stays null.
    setWork((held) => held && { ...held, recipe: moveTo(point, held.recipe) });
  }

  function release() {
    // Serves a cancelled pointer too. What was drawn so far remains, as each move has already
    // stored it.
    dragTo.current = undefined;
    end();
  }

  return (
    <div className="photoWindow canvas">
      <div className="photoBar">
        {heading}
        <Stepper
          label="Масштаб изображения"
          size="small"
          resetLabel="Показать целиком"
          onLess={enabled && zoom > 1 ? () => zoomTo(zoom - ZOOM_STEP) : undefined}
          onReset={enabled ? reset : undefined}
          onMore={enabled && zoom < MAX_ZOOM ? () => zoomTo(zoom + ZOOM_STEP) : undefined}
        >
          {zoom === 1 ? "Вписать" : `${Math.round(zoom * 100)}%`}
        </Stepper>
      </div>
      <div
        ref={stage}
        className="photoStage"
        // With a tool in hand, the tooltip would cover what is being drawn.
        title={picture && !work ? STAGE_HINT : undefined}
        tabIndex={zoom > 1 ? 0 : undefined}
        data-grip={panning ? "panning" : (work?.tool ?? (zoom > 1 ? "pan" : undefined))}
        onPointerDown={press}
        onPointerMove={drag}
        onPointerUp={release}
        onPointerCancel={release}
      >
        {picture && size ? (
          <div
            ref={box}
            className="photoBox"
            style={{ "--ratio": size.width / size.height, "--zoom": zoom } as CSSProperties}
          >
            {picture.editable ? (
              <EditedPicture picture={picture} recipe={shown} />
            ) : (
              <img src={picture.url} alt="Изображение целиком" draggable={false} />
            )}
            {work?.tool === "crop" && <CropFrame crop={work.recipe.crop} />}
          </div>
        ) : (
          children
        )}
      </div>
    </div>
  );
}

/** The crop is chosen on the whole, unturned picture, which need not be drawn again while the frame moves. */
function useShownRecipe(recipe: ImageEditRecipe, isCropping: boolean): ImageEditRecipe {
  const { strokes, texts } = recipe;
  // Keeps the same object while only the crop changes; the drawing effects compare by identity and
  // would otherwise run on each move of the frame.
  const whole = useMemo(() => ({ ...defaultEditRecipe, strokes, texts }), [strokes, texts]);
  return isCropping ? whole : recipe;
}

/** Two layers, so that a stroke does not scale twelve megapixels down again for each of its points. */
function EditedPicture({ picture, recipe }: { picture: DecodedImage; recipe: ImageEditRecipe }) {
  const ground = useRef<HTMLCanvasElement>(null);
  const marks = useRef<HTMLCanvasElement>(null);
  const { crop, rotation } = recipe;
  useLayoutEffect(() => {
    // Marks are left at their defaults here, so crop and rotation are the only parts of the recipe
    // this layer depends on. A new stroke replaces the recipe but keeps both, and only the layer
    // above is redrawn.
    if (ground.current) drawMediaImage(ground.current, picture, { ...defaultEditRecipe, crop, rotation });
  }, [picture, crop, rotation]);
  useLayoutEffect(() => {
    if (marks.current) drawMediaMarks(marks.current, picture, recipe);
  }, [picture, recipe]);
  return (
    <>
      <canvas ref={ground} role="img" aria-label="Изображение целиком" />
      <canvas ref={marks} />
    </>
  );
}

function CropFrame({ crop: { x, y, width, height } }: { crop: Crop }) {
  // CSS takes inset as top, right, bottom, left, each measured from its own edge. A crop with x
  // 0.1, y 0.2, width 0.5 and height 0.6 becomes 20% 40% 20% 10%.
  const inset = [y, 1 - x - width, 1 - y - height, x].map((side) => `${side * 100}%`).join(" ");
  return (
    <>
      <div className="cropShade">
        <i style={{ inset }} />
      </div>
      <div className="cropFrame" style={{ inset }}>
        <i />
        <i />
        <i />
        <i />
      </div>
    </>
  );
}
