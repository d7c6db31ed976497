/** Colours of charts: canvases know no theme variables, so a colour is read as text and changed here. */

interface ParsedColor {
  channels: [red: number, green: number, blue: number]
  alpha: number
}

const FUNCTIONAL = /^rgba?\(\s*(\d+)[\s,]+(\d+)[\s,]+(\d+)(?:[\s,/]+([\d.]+))?\s*\)$/i
const HEXADECIMAL = /^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i

const clampShare = (value: number, otherwise: number) =>
  Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : otherwise

/** Null for everything but rgb(…) and hexadecimal colours: names and variables stay as they are. */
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

export function darkenColor(color: string, amount: number): string {
  const parsed = parseCssColor(color)
  if (!parsed) return color
  const factor = 1 - clampShare(amount, 0)
  const channels = parsed.channels.map((channel) => Math.round(channel * factor)).join(', ')
  return parsed.alpha < 1 ? `rgba(${channels}, ${parsed.alpha})` : `rgb(${channels})`
}

const downwards = (top: string, bottom: string) => ({
  type: 'linear' as const,
  x: 0,
  y: 0,
  x2: 0,
  y2: 1,
  colorStops: [
    { offset: 0, color: top },
    { offset: 1, color: bottom },
  ],
})

export const areaGradient = (color: string, { topAlpha = 0.22, bottomAlpha = 0 } = {}) =>
  downwards(withAlpha(color, topAlpha), withAlpha(color, bottomAlpha))

export const barGradient = (color: string, { bottomDarken = 0.16 } = {}) =>
  downwards(color, darkenColor(color, bottomDarken))

/** Axes, grid and tooltip of charts whose theme need not be the page's. */
export const chartPalette = (dark: boolean) => ({
  dark,
  ...(dark
    ? {
        axisLabel: '#aeaaa4',
        splitLine: 'rgba(174,170,164,0.1)',
        baseline: 'rgba(174,170,164,0.28)',
        surface: '#151410',
        tooltipBg: '#151410',
        tooltipBorder: '#3b3831',
        tooltipText: '#eae8e3',
      }
    : {
        axisLabel: '#67635a',
        splitLine: 'rgba(102,99,92,0.1)',
        baseline: 'rgba(102,99,92,0.28)',
        surface: '#fffdfa',
        tooltipBg: '#fffdfa',
        tooltipBorder: '#e2ded5',
        tooltipText: '#1d1a14',
      }),
})
