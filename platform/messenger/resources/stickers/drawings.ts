const INK = "#25323a";
const EYES = `<g fill="${INK}"><circle cx="100" cy="112" r="8"/><circle cx="156" cy="112" r="8"/></g>`;
const HAPPY_EYES = line("M89 115q11-15 22 0M145 115q11-15 22 0");
const CLOSED_EYES = line("M89 110q11 12 22 0M145 110q11 12 22 0");
const CHEEKS = `<g fill="#f08c8c" opacity=".55"><circle cx="80" cy="136" r="11"/><circle cx="176" cy="136" r="11"/></g>`;
const SNOUT = `<ellipse cx="128" cy="136" rx="11" ry="8" fill="${INK}"/>${line("M112 152q8 9 16-2q8 11 16 2")}`;

/** An outline with its colour, and the face that goes on it. */
export const BEASTS = {
  fox: beast(
    "#ee7f36",
    `<path d="M46 24l58 36h48l58-36l6 100q-26 66-88 66t-88-66z"/>`,
    `<path d="M58 45l28 18-30 24zM198 45l-28 18 30 24z" fill="#7a3a1c"/>` +
      `<path d="M41 124q62-8 87 14q25-22 87-14q-26 66-87 66t-87-66z" fill="#fff6ec"/>${HAPPY_EYES}${SNOUT}`,
  ),
  bear: beast(
    "#a5714b",
    `<circle cx="66" cy="56" r="27"/><circle cx="190" cy="56" r="27"/><ellipse cx="128" cy="118" rx="84" ry="74"/>`,
    `<g fill="#ecd0ae"><circle cx="63" cy="53" r="12"/><circle cx="193" cy="53" r="12"/>` +
      `<ellipse cx="128" cy="147" rx="34" ry="27"/></g>${EYES}${SNOUT}`,
  ),
  owl: beast(
    "#7d74b8",
    `<path d="M48 28l40 20q40-12 80 0l40-20q14 60 2 110q-16 54-82 54t-82-54q-12-50 2-110z"/>`,
    `<g fill="#fff"><circle cx="97" cy="110" r="31"/><circle cx="159" cy="110" r="31"/></g>${EYES}` +
      `<path d="M115 132h26l-13 26z" fill="#f3b24c"/>`,
  ),
  seal: beast(
    "#a9c3d1",
    `<ellipse cx="128" cy="118" rx="88" ry="74"/>`,
    `${CLOSED_EYES}${CHEEKS}${SNOUT}${line("M94 148l-24 6M98 158l-20 12M162 148l24 6M158 158l20 12", 3)}`,
  ),
  hare: beast(
    "#e4dfd8",
    `<ellipse cx="94" cy="54" rx="20" ry="42"/><ellipse cx="162" cy="54" rx="20" ry="42"/>` +
      `<ellipse cx="128" cy="130" rx="74" ry="62"/>`,
    `<g fill="#f4b6bd"><ellipse cx="94" cy="50" rx="8" ry="26"/><ellipse cx="162" cy="50" rx="8" ry="26"/></g>` +
      `${HAPPY_EYES}${CHEEKS}${SNOUT}`,
  ),
  wolf: beast(
    "#74858f",
    `<path d="M58 20l46 38h48l46-38l10 78l16 30q-40 64-96 64t-96-64l16-30z"/>`,
    `<path d="M128 112q42 34 40 68q-40 24-80 0q-2-34 40-68z" fill="#e9eef0"/>${SNOUT}` +
      `<path d="M68 94h120v10q-4 24-28 24t-28-22h-8q-4 22-28 22t-28-24z" fill="${INK}"/>`,
  ),
};

/** An emoji on a disc of a colour of its own. */
export function medallion(emoji: string, hue: number): string {
  const face = `<text x="128" y="146" font-size="104" text-anchor="middle">${emoji}</text>`;
  return beast(`hsl(${hue} 70% 86%)`, `<circle cx="128" cy="110" r="90"/>`, face);
}

/** A figure above a ribbon with its words. */
export function stickerPicture(figure: string, caption: string): string {
  const width = caption.length * 16 + 44;
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256" viewBox="0 0 256 256">${figure}` +
    `<rect x="${128 - width / 2}" y="194" width="${width}" height="48" rx="24" fill="#00785c" stroke="#fff" ` +
    `stroke-width="7"/><text x="128" y="227" fill="#fff" font-family="sans-serif" font-size="24" font-weight="700" ` +
    `text-anchor="middle">${caption}</text></svg>`
  );
}

/** With the white edge of a sticker that was cut out. */
function beast(color: string, outline: string, face: string): string {
  return `<g stroke="#fff" stroke-width="16" stroke-linejoin="round">${outline}</g><g fill="${color}">${outline}</g>${face}`;
}

function line(path: string, width = 5): string {
  return `<path d="${path}" fill="none" stroke="${INK}" stroke-width="${width}" stroke-linecap="round"/>`;
}
