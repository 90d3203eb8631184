const ENTITIES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;", "'": "&#39;" };

export function escapeInvoiceHtml(text: string): string {
  return text.replace(/[&<>"']/g, (sign) => ENTITIES[sign] ?? sign);
}

/** Text that has been escaped already. Only `markup` makes it. */
export class Markup {
  readonly html: string;

  constructor(html: string) {
    this.html = html;
  }
}

/** Whatever is put into the template is escaped, unless it is markup itself. */
export function markup(template: TemplateStringsArray, ...values: (string | Markup | readonly Markup[])[]): Markup {
  return new Markup(String.raw({ raw: template }, ...values.map(htmlOf)));
}

function htmlOf(value: string | Markup | readonly Markup[]): string {
  if (typeof value === "string") return escapeInvoiceHtml(value);
  return value instanceof Markup ? value.html : value.map(({ html }) => html).join("");
}
