import { parse } from 'postcss'
import type { Plugin } from 'vite'

/** Chrome before version 104 doesn't support `translate` and `scale` as separate properties. */
const MOVED =
  'translate(var(--tw-translate-x, 0), var(--tw-translate-y, 0)) scale(var(--tw-scale-x, 1), var(--tw-scale-y, 1))'

/** Chrome before version 111 doesn't support `color-mix`; the first of the two colours is close enough. */
function firstColors(value: string): string {
  const start = value.indexOf('color-mix(')
  if (start < 0) return value
  const parts = ['']
  let depth = 0
  let end = start + 'color-mix('.length
  for (; depth >= 0 && end < value.length; end += 1) {
    const sign = value[end]!
    if (sign === '(') depth += 1
    if (sign === ')') depth -= 1
    if (sign === ',' && depth === 0) parts.push('')
    else if (depth >= 0) parts.push(parts.pop() + sign)
  }
  const color = parts[1]!.replace(/\s*[\d.]+%\s*$/, '').trim()
  return firstColors(value.slice(0, start) + color + value.slice(end))
}

/**
 * Web views before Chrome 99 ignore cascade layers, and with them nearly the whole style sheet. This makes a version
 * without layers, and replaces newer features with the closest ones that these web views support.
 */
function legacyStylesheet(code: string): string {
  const sheet = parse(code)
  sheet.walkAtRules('layer', (layer) => {
    layer.replaceWith(layer.nodes ?? [])
  })
  sheet.walkDecls((declaration) => {
    if (/^(translate|scale)$/.test(declaration.prop) && declaration.value.includes('var(--tw-')) {
      declaration.assign({ prop: 'transform', value: MOVED })
    } else declaration.value = firstColors(declaration.value)
  })
  return sheet.toString()
}

/** Writes a version without layers next to each style sheet that has them. The page loads it in old browsers. */
export function legacyStyles(): Plugin {
  return {
    name: 'strivon-legacy-styles',
    apply: 'build',
    enforce: 'post',
    generateBundle(_, bundle) {
      for (const file of Object.values(bundle)) {
        if (file.type !== 'asset' || !file.fileName.endsWith('.css')) continue
        const code = String(file.source)
        if (!code.includes('@layer')) continue
        const fileName = file.fileName.replace(/\.css$/, '-legacy-v1.css')
        this.emitFile({ type: 'asset', fileName, source: legacyStylesheet(code) })
      }
    },
  }
}
