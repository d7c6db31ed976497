let pen: CanvasRenderingContext2D | null = null
/** Cached, because painting and reading back is slow */
const painted = new Map<string, string>()

function paint(value: string): string {
  pen ??= Object.assign(document.createElement('canvas'), { width: 1, height: 1 }).getContext('2d', {
    willReadFrequently: true,
  })
  if (!pen) return ''
  pen.clearRect(0, 0, 1, 1)
  // An invalid colour leaves `fillStyle` as it was.
  pen.fillStyle = '#000'
  pen.fillStyle = value
  pen.fillRect(0, 0, 1, 1)
  const [red, green, blue] = pen.getImageData(0, 0, 1, 1).data
  return red || green || blue ? `rgb(${red}, ${green}, ${blue})` : ''
}

/**
 * The colour that a theme variable has right now, as `rgb(…)` for charts and canvases. '' if it can't be read, and also
 * for black and transparent, which can't be told from an invalid colour.
 */
export function resolveCssColor(variable: string): string {
  try {
    const value = getComputedStyle(document.documentElement).getPropertyValue(variable).trim()
    if (!value) return ''
    if (!painted.has(value)) painted.set(value, paint(value))
    return painted.get(value)!
  } catch {
    return ''
  }
}

const oklchText =
  /^oklch\(\s*(\d*\.?\d+)(%?)\s+(\d*\.?\d+)(%?)\s+(\d*\.?\d+)(?:deg)?\s*(?:\/\s*\d*\.?\d+%?\s*)?\)$/i

/** For web views that don't support `oklch()`. Null if the text can't be read as such a colour. */
export function oklchToRgb(text: string): [number, number, number] | null {
  const read = oklchText.exec(text.trim())
  if (!read) return null
  const [, lightness, lightnessPercent, chroma, chromaPercent, hue] = read
  const l = Number(lightness) / (lightnessPercent ? 100 : 1)
  const c = Number(chroma) * (chromaPercent ? 0.004 : 1)
  const angle = (Number(hue) * Math.PI) / 180
  const a = c * Math.cos(angle)
  const b = c * Math.sin(angle)

  const long = (l + 0.3963377774 * a + 0.2158037573 * b) ** 3
  const medium = (l - 0.1055613458 * a - 0.0638541728 * b) ** 3
  const short = (l - 0.0894841775 * a - 1.291485548 * b) ** 3
  const linear = [
    4.0767416621 * long - 3.3077115913 * medium + 0.2309699292 * short,
    -1.2684380046 * long + 2.6097574011 * medium - 0.3413193965 * short,
    -0.0041960863 * long - 0.7034186147 * medium + 1.707614701 * short,
  ]
  return linear.map((value) => {
    const v = Math.max(0, value)
    const encoded = v <= 0.0031308 ? 12.92 * v : 1.055 * v ** (1 / 2.4) - 0.055
    return Math.round(Math.min(1, encoded) * 255)
  }) as [number, number, number]
}
