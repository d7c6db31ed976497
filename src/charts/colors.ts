import { clamp } from '@/lib/checks'

/** Changes the opacity of colours that are given as text. */

interface ParsedColor {
  channels: [red: number, green: number, blue: number]
  alpha: number
}

const FUNCTIONAL = /^rgba?\(\s*(\d+)[\s,]+(\d+)[\s,]+(\d+)(?:[\s,/]+([\d.]+))?\s*\)$/i
const HEXADECIMAL = /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i

const clampShare = (value: number, otherwise: number) =>
  Number.isFinite(value) ? clamp(value, 0, 1) : otherwise

/** Reads `rgb(…)`, `rgba(…)` and hexadecimal colours; null for anything else, such as a name or a CSS variable */
export function parseCssColor(value: unknown): ParsedColor | null {
  const text = String(value ?? '').trim()
  const [, red, green, blue, alpha = '1'] = FUNCTIONAL.exec(text) ?? []
  if (red)
    return { channels: [Number(red), Number(green), Number(blue)], alpha: clampShare(Number(alpha), 1) }
  if (!HEXADECIMAL.test(text)) return null
  const digits = text.length > 5 ? text.slice(1) : text.slice(1).replaceAll(/./g, '$&$&')
  const channelAt = (place: number) => Number.parseInt(digits.slice(place, place + 2), 16)
  return {
    channels: [channelAt(0), channelAt(2), channelAt(4)],
    alpha: digits.length === 8 ? channelAt(6) / 255 : 1,
  }
}

export function withAlpha(color: string | null | undefined, alpha = 1): string {
  const text = (color ?? '').trim()
  const parsed = parseCssColor(text)
  return parsed ? `rgba(${parsed.channels.join(', ')}, ${Number(clampShare(alpha, 1).toFixed(3))})` : text
}

/** Fades from top to bottom */
export const areaGradient = (color: string, { topAlpha = 0.22, bottomAlpha = 0 } = {}) => ({
  type: 'linear' as const,
  x: 0,
  y: 0,
  x2: 0,
  y2: 1,
  colorStops: [
    { offset: 0, color: withAlpha(color, topAlpha) },
    { offset: 1, color: withAlpha(color, bottomAlpha) },
  ],
})
