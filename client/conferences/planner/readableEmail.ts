const BASE = 36;
const LEAST_DIGIT = 1;
const MOST_DIGIT = 26;

/** Addresses go to the server with their domain encoded; people know "anna@почта.рф". */
export function readableEmail(email: string): string {
  const [name = "", domain = ""] = email.split("@");
  // A browser refuses a domain that does not decode.
  if (!domain.includes("xn--") || !URL.canParse(`https://${domain}`)) return email;
  return `${name}@${domain
    .split(".")
    .map((label) => (label.startsWith("xn--") ? decodeLabel(label.slice(4)) : label))
    .join(".")}`;
}

/** The inverse of what `URL` does to a name: Punycode (RFC 3492). */
function decodeLabel(label: string): string {
  const plainEnd = label.lastIndexOf("-");
  const letters = [...label.slice(0, Math.max(plainEnd, 0))];
  let code = 128;
  let place = 0;
  let bias = 72;
  for (let read = plainEnd + 1; read < label.length;) {
    const before = place;
    for (let weight = 1, step = BASE; read < label.length; step += BASE) {
      // "a" is 0 and "0" is 26.
      const digit = (Number.parseInt(label.charAt(read++), BASE) + 26) % BASE;
      const threshold = Math.min(Math.max(step - bias, LEAST_DIGIT), MOST_DIGIT);
      place += digit * weight;
      if (digit < threshold) break;
      weight *= BASE - threshold;
    }
    const count = letters.length + 1;
    bias = nextBias(place - before, count, before === 0);
    code += Math.floor(place / count);
    place %= count;
    letters.splice(place++, 0, String.fromCodePoint(code));
  }
  return letters.join("");
}

function nextBias(distance: number, count: number, isFirst: boolean): number {
  let rest = Math.floor(distance / (isFirst ? 700 : 2));
  rest += Math.floor(rest / count);
  let steps = 0;
  for (; rest > 455; steps += BASE) rest = Math.floor(rest / 35);
  return steps + Math.floor((BASE * rest) / (rest + 38));
}
