/** Builds pages as text. What runners, teammates or the coach wrote is always escaped. */

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

export const escapeHtml = (value: unknown): string =>
  String(value ?? '').replaceAll(/[&<>"']/g, (character) => ENTITIES[character]!)

/** Removes characters that XML forbids, such as lone surrogates: a single one makes the whole file invalid. */
export const validXmlText = (text: string): string =>
  text.replaceAll(/[^\t\n\r\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu, '')

/** A class, because no parsed JSON can be an instance of it */
class Markup {
  constructor(readonly text: string) {}
}
export type { Markup }

const written = (value: unknown): string => {
  if (value instanceof Markup) return value.text
  if (Array.isArray(value)) return value.map(written).join('')
  return value === false ? '' : escapeHtml(value)
}

/** html`<b>${name}</b>`: escapes values, except markup that was made with `html`, and lists of it. */
export const html = (parts: TemplateStringsArray, ...values: unknown[]): Markup =>
  new Markup(parts.reduce((text, part, index) => text + written(values[index - 1]) + part))

/** A complete page with its own styles */
export const pageHtml = (page: {
  title: string
  styles: string
  body: Markup
  theme?: string
  /** From our own code, never from people's texts */
  script?: string
}): string =>
  `<!doctype html>${
    html`<html lang="zh-CN" data-theme="${page.theme ?? 'light'}">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>${page.title}</title>
        <style>${new Markup(page.styles)}</style>
      </head>
      <body>
        ${page.body}${page.script ? new Markup(`<script>${page.script}</script>`) : ''}
      </body>
    </html>`.text
  }`
