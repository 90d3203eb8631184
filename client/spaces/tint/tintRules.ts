/** The colour that a picture is remembered by: clear, grey, black and white pixels have no say. Empty without one. */
export function computeSpaceTint(rgba: ArrayLike<number>): string {
  let [red, green, blue, total] = [0, 0, 0, 0];
  for (let at = 0; at < rgba.length; at += 4) {
    const [r = 0, g = 0, b = 0, a = 0] = [rgba[at], rgba[at + 1], rgba[at + 2], rgba[at + 3]];
    const [max, min, alpha] = [Math.max(r, g, b) / 255, Math.min(r, g, b) / 255, a / 255];
    const lightness = (max + min) / 2;
    const saturation = max === min ? 0 : (max - min) / (1 - Math.abs(2 * lightness - 1));
    if (alpha < 0.48 || saturation < 0.16 || lightness < 0.12 || lightness > 0.92) continue;
    const weight = alpha * (0.75 + saturation) * (lightness > 0.78 ? 0.65 : 1);
    red += r * weight;
    green += g * weight;
    blue += b * weight;
    total += weight;
  }
  return total > 0 ? `rgb(${[red, green, blue].map((sum) => Math.round(sum / total)).join(" ")})` : "";
}
