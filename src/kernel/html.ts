/** Markup that is safe to paint: made by the `html` tag only. */
export class Markup {
  constructor(readonly text: string) {}
  toString(): string {
    return this.text;
  }
}

const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

function escapeHtml(value: unknown): string {
  return String(value ?? '').replace(/[&<>"']/g, sign => ESCAPES[sign]!);
}

type Value = Markup | string | number | boolean | null | undefined | readonly Value[];

function render(value: Value): string {
  if (typeof value === 'number') return String(value);
  if (value instanceof Markup) return value.text;
  if (Array.isArray(value)) return value.map(render).join('');
  return value === false || value === true ? '' : escapeHtml(value);
}

/** Escapes every value. Nested markup and lists of it stay markup; null, undefined, true and false vanish. */
export function html(parts: TemplateStringsArray, ...values: Value[]): Markup {
  return new Markup(parts.reduce((text, part, i) => text + render(values[i - 1]) + part));
}

export function paint(target: Element, markup: Markup): void {
  target.innerHTML = markup.text;
}

/** The first element that the markup describes, not yet in the page. */
export function toElement<T extends Element = HTMLElement>(markup: Markup): T {
  const template = document.createElement('template');
  template.innerHTML = markup.text.trim();
  return template.content.firstElementChild as T;
}
