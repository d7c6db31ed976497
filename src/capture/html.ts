/** Pages as text. Whatever a runner, a teammate or the coach wrote stands in them as letters, never as markup. */

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

export const escapeHtml = (value: unknown): string =>
  String(value ?? '').replaceAll(/[&<>"']/g, (character) => ENTITIES[character]!)

/** XML knows no control characters and no halves of characters, and one of them spoils the whole file. */
export const fitForXml = (text: string): string =>
  text.replaceAll(/[^\t\n\r\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu, '')

/** A class, as no record that came as JSON can pass for it */
class Markup {
  constructor(readonly text: string) {}
}
export type { Markup }

const written = (value: unknown): string => {
  if (value instanceof Markup) return value.text
  if (Array.isArray(value)) return value.map(written).join('')
  return value === false ? '' : escapeHtml(value)
}

/** html`<b>${name}</b>`: values are escaped; markup made the same way and lists of it stand as they are. */
export const html = (parts: TemplateStringsArray, ...values: unknown[]): Markup =>
  new Markup(parts.reduce((text, part, index) => text + written(values[index - 1]) + part))

/** A whole page of its own, with the styles that it needs */
export const wholePage = (page: {
  title: string
  styles: string
  body: Markup
  theme?: string
  /** The page's own, never anybody's words */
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
