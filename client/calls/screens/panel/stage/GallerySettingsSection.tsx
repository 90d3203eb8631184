import { Checkbox } from "../../../../look/controls/Choice.tsx";
import { Segments } from "../../../../look/controls/Segments.tsx";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { GALLERY_DENSITIES } from "./layoutRules.ts";

const DENSITY_OPTIONS = GALLERY_DENSITIES.map((value) => ({ value, label: String(value) }));

export function GallerySettingsSection() {
  const { preferences, capacity, hiddenNonVideoCount, goToPage } = useCallPanel().stage;
  const { density } = preferences;
  return (
    <div className="callGallerySettings">
      <h3 className="callMenuHeading">Плитки на экране</h3>
      <Segments label="Плотность галереи" options={DENSITY_OPTIONS} value={density} onChange={preferences.setDensity} />
      <p className="callMenuHint">{capacity === density ? `Выбрано ${density}` : `Сейчас помещается ${capacity}`}</p>
      <Checkbox
        label="Скрыть участников без видео"
        hint={hiddenNonVideoCount > 0 && `Скрыто ${hiddenNonVideoCount}`}
        checked={preferences.hideNonVideo}
        onChange={(hide) => {
          preferences.setHideNonVideo(hide);
          goToPage(0);
        }}
      />
    </div>
  );
}
