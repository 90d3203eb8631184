export interface ArtSticker {
  readonly color: string;
  readonly label: string;
  readonly animated: boolean;
}

/** Stickers that the client draws itself, by id. Their colours are the picture's, and follow no theme. */
export const BUILTIN_ART_STICKERS: ReadonlyMap<string, ArtSticker> = new Map([
  ["spark-hello", { color: "#2e8b71", label: "Привет", animated: false }],
  ["spark-love", { color: "#ef6b73", label: "Люблю", animated: false }],
  ["spark-party", { color: "#f3b24c", label: "Ура", animated: false }],
  ["spark-fire", { color: "#ff9354", label: "Огонь", animated: true }],
  ["mood-yay", { color: "#6db9a0", label: "Йее", animated: false }],
  ["mood-thanks", { color: "#5a8fdf", label: "Спасибо", animated: false }],
  ["mood-wow", { color: "#8c70dc", label: "Вау", animated: true }],
  ["mood-cool", { color: "#4f9cc8", label: "Класс", animated: true }],
]);
