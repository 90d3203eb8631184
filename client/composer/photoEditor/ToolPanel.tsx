/*
 * Shows the settings of the crop, draw or text tool, with a footer that either drops the work or
 * applies it. The panels table picks the controls and the hint by work.tool, and each set of
 * controls receives the same work, tools and picture. Controls never alter a recipe in place: they
 * build a new work and pass it to tools.setWork, which brings it back as a prop. The recipe goes
 * out through onApply only when the user confirms. Brush settings are kept apart from the work,
 * and drawing and text share them.
 */
import type { ReactNode } from "react";
import { type Size, sourceToViewPoint, viewToSourcePoint } from "../../core/media/editGeometry.ts";
import type { Crop, ImageEditRecipe, Point } from "../../core/media/editRecipe.ts";
import { newMediaId } from "../../core/media/fileEditMeta.ts";
import { Button } from "../../look/controls/Button.tsx";
import { PillSelect } from "../../look/controls/PillSelect.tsx";
import { Slider } from "../../look/controls/Slider.tsx";
import { CheckGlyph, ChevronDownGlyph, PlusGlyph, TrashGlyph, UndoGlyph } from "../../look/icons/glyphs.ts";
import { centeredAspectCrop, cropAspectPresets, type CropPreset, FREE_CROP, normalizeCrop } from "./cropRules.ts";
import { DEFAULT_TEXT_SIZE, type PhotoTool, type ToolWork, withNewText, withTextChanged } from "./toolRules.ts";
import type { PhotoTools } from "./usePhotoTools.ts";
import "./ToolPanel.css";

interface ControlsProps {
  work: ToolWork;
  tools: PhotoTools;
  /**
   * Only the pixel size is needed, to turn a preset's ratio into fractions of the picture.
   */
  picture: Size;
}

interface ToolPanelProps extends ControlsProps {
  locked: boolean;
  onApply(recipe: ImageEditRecipe): void;
}

export const toolTitles: Record<PhotoTool, string> = { crop: "Кадрирование", draw: "Рисование", text: "Текст на фото" };

/**
 * Keyed by PhotoTool, like toolTitles; a new tool needs an entry in both.
 */
const panels = {
  crop: { Controls: CropControls, hint: "Оригинал останется без изменений" },
  draw: { Controls: DrawControls, hint: "Рисуйте на фото" },
  text: { Controls: TextControls, hint: "Перетащите текст на нужное место" },
};

/**
 * Both are paints and also tick colours: the tick is drawn on top of its swatch, so each paint is
 * paired with the one that shows up on it.
 */
const [WHITE, BLACK] = ["#ffffff", "#111111"];

/** Paint that goes into the picture, so it is the same in every theme. */
const editorPalette = [
  { color: WHITE, name: "Белый", tick: BLACK },
  { color: BLACK, name: "Чёрный", tick: WHITE },
  { color: "#ef4444", name: "Красный", tick: WHITE },
  { color: "#f97316", name: "Оранжевый", tick: BLACK },
  { color: "#facc15", name: "Жёлтый", tick: BLACK },
  { color: "#22c55e", name: "Зелёный", tick: BLACK },
  { color: "#3b82f6", name: "Синий", tick: WHITE },
  { color: "#a855f7", name: "Фиолетовый", tick: WHITE },
];

/** The settings of the tool in hand, and the two ways to put it down. */
export function ToolPanel({ locked, onApply, ...controls }: ToolPanelProps) {
  const { work, tools } = controls;
  const { Controls, hint } = panels[work.tool];
  return (
    <>
      <fieldset className="card toolPanel" aria-label={toolTitles[work.tool]} disabled={locked}>
        <Controls {...controls} />
      </fieldset>
      <footer className="toolFooter">
        <p>{hint}</p>
        <Button variant="quiet" disabled={locked} onClick={tools.close}>
          Отмена
        </Button>
        <Button variant="primary" busy={locked} onClick={() => onApply(work.recipe)}>
          Применить
        </Button>
      </footer>
    </>
  );
}

function CropControls({ work, tools, picture }: ControlsProps) {
  const { crop } = work.recipe;
  // Every change passes through normalizeCrop, which keeps the size and moves the frame back
  // inside. With x 0.5 and the width raised from 0.4 to 0.8, x becomes 0.2.
  const setCrop = (changed: Crop, preset: CropPreset) =>
    tools.setWork({ ...work, preset, recipe: { ...work.recipe, crop: normalizeCrop(changed) } });
  // The preset is what the work will hold after the change. Width and height pass FREE_CROP,
  // because altering one side alone breaks the proportions; x and y only move the frame, so they
  // keep the current preset.
  const slider = (label: string, side: keyof Crop, min: number, preset: CropPreset) => (
    <Slider
      label={label}
      value={crop[side]}
      min={min}
      max={1}
      step={0.01}
      onChange={(value) => setCrop({ ...crop, [side]: value }, preset)}
    />
  );

  // Choosing the free preset leaves the crop as it is, while the others replace it with the
  // largest centred frame of their ratio. For 16:9 on a picture of 4000 by 3000 that is width 1,
  // height 0.75 and y 0.125. The pressed tab is found by identity, so work.preset must be one of
  // the objects in cropAspectPresets.
  return (
    <>
      <p>Потяните за углы или переместите рамку</p>
      <div className="tabs">
        {cropAspectPresets.map((preset) => (
          <button
            key={preset.label}
            type="button"
            className="tab"
            aria-pressed={preset === work.preset}
            onClick={() => setCrop(preset === FREE_CROP ? crop : centeredAspectCrop(preset.ratio, picture), preset)}
          >
            {preset.label}
          </button>
        ))}
      </div>
      <FineControls>
        {slider("Ширина", "width", 0.05, FREE_CROP)}
        {slider("Высота", "height", 0.05, FREE_CROP)}
        {slider("Слева", "x", 0, work.preset)}
        {slider("Сверху", "y", 0, work.preset)}
      </FineControls>
    </>
  );
}

/**
 * Colour and thickness go to the brush and leave the recipe alone, so strokes already drawn do not
 * change. Removing the last stroke does change the recipe, through a shortened copy of the list.
 */
function DrawControls({ work, tools: { brush, setBrush, setWork } }: ControlsProps) {
  const { strokes } = work.recipe;
  return (
    <>
      <Palette value={brush.color} onChange={(color) => setBrush({ ...brush, color })} />
      <Slider
        label="Толщина"
        value={brush.strokeWidth}
        min={0.002}
        max={0.04}
        step={0.002}
        onChange={(strokeWidth) => setBrush({ ...brush, strokeWidth })}
      />
      <Button
        variant="quiet"
        icon={UndoGlyph}
        disabled={strokes.length === 0}
        onClick={() => setWork({ ...work, recipe: { ...work.recipe, strokes: strokes.slice(0, -1) } })}
      >
        Убрать последний штрих
      </Button>
    </>
  );
}

/** Once: the focus comes anew with the window, and the next letter would replace all that was typed. */
function selectText(field: HTMLTextAreaElement | null) {
  // React calls a ref again whenever the function itself changes, so this one lives outside the
  // component; written inline, it would select the text on each render. The textarea is keyed by
  // the layer's id, so another layer mounts a new field and has its text selected in turn. On
  // unmounting React passes null, hence the optional call.
  field?.select();
}

function TextControls({ work, tools: { brush, setBrush, setWork } }: ControlsProps) {
  const { recipe, selectedTextId } = work;
  // Undefined when nothing is selected; the palette then shows the brush colour, the size slider
  // is disabled, and the text field and position sliders are left out.
  const layer = recipe.texts.find(({ id }) => id === selectedTextId);
  const change = (changes: Parameters<typeof withTextChanged>[2]) =>
    setWork({ ...work, recipe: withTextChanged(recipe, selectedTextId, changes) });

  // The brush is set as well as the selected text, because the next added text takes its colour
  // from the brush.
  function paint(color: string) {
    setBrush({ ...brush, color });
    change({ color });
  }

  // The layer was found in this same list, so comparing by identity removes just that one. The
  // last remaining text is selected next: removing b from a, b, c selects c. With none left the
  // selection becomes an empty string.
  function remove() {
    const texts = recipe.texts.filter((held) => held !== layer);
    setWork({ ...work, selectedTextId: texts.at(-1)?.id ?? "", recipe: { ...recipe, texts } });
  }

  /** As the picture is seen, turned and cropped. */
  function placeSlider(label: string, side: keyof Point, at: Point) {
    // The slider changes one coordinate as seen, but the whole point is converted back and both
    // source coordinates are stored. On a picture turned by 90°, moving along the seen x changes
    // the source y.
    const place = sourceToViewPoint(at, recipe);
    return (
      <Slider
        label={label}
        value={place[side]}
        min={0}
        max={1}
        step={0.01}
        onChange={(value) => change(viewToSourcePoint({ ...place, [side]: value }, recipe))}
      />
    );
  }

  return (
    <>
      <Palette value={layer?.color ?? brush.color} onChange={paint} />
      <Slider
        label="Размер"
        value={layer?.size ?? DEFAULT_TEXT_SIZE}
        min={0.02}
        max={0.16}
        step={0.002}
        disabled={!layer}
        onChange={(size) => change({ size })}
      />
      <Button icon={PlusGlyph} onClick={() => setWork(withNewText(work, newMediaId(), brush.color))}>
        Добавить текст
      </Button>
      <div className="toolPanelRow">
        {recipe.texts.length > 1 && (
          <PillSelect
            label="Текстовый слой"
            value={selectedTextId}
            onChange={(event) => setWork({ ...work, selectedTextId: event.target.value })}
          >
            <option value="">Выберите текст</option>
            {recipe.texts.map(({ id, text }) => (
              <option key={id} value={id}>
                {text}
              </option>
            ))}
          </PillSelect>
        )}
        {layer && (
          <>
            <textarea
              key={layer.id}
              className="input"
              rows={1}
              aria-label="Текст на изображении"
              autoFocus
              value={layer.text}
              ref={selectText}
              onChange={(event) => change({ text: event.target.value })}
            />
            <Button variant="danger" icon={TrashGlyph} onClick={remove}>
              Удалить текст
            </Button>
          </>
        )}
      </div>
      {layer && (
        <FineControls>
          {placeSlider("Слева", "x", layer)}
          {placeSlider("Сверху", "y", layer)}
        </FineControls>
      )}
    </>
  );
}

/** For what is otherwise done by dragging. */
function FineControls({ children }: { children: ReactNode }) {
  // The browser keeps the open state of details, so none is held here. The sliders inside stay
  // rendered while it is closed.
  return (
    <details className="fineControls">
      <summary>
        Точная настройка
        <ChevronDownGlyph size="small" />
      </summary>
      <div>{children}</div>
    </details>
  );
}

/**
 * A swatch counts as chosen only when the strings are identical, so a value such as #FFFFFF would
 * mark none of them.
 */
function Palette({ value, onChange }: { value: string; onChange(color: string): void }) {
  return (
    <div className="paintPalette">
      {editorPalette.map(({ color, name, tick }) => (
        <button
          key={color}
          type="button"
          aria-label={`Цвет: ${name}`}
          title={name}
          aria-pressed={color === value}
          onClick={() => onChange(color)}
        >
          <i style={{ background: color, color: tick }}>{color === value && <CheckGlyph size="tiny" />}</i>
        </button>
      ))}
    </div>
  );
}
