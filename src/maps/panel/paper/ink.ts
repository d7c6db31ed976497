import { resolveCssColor } from '@/ui/color'

/** The theme's colours and fonts as they are now */
export interface MapTheme {
  land: string
  road: string
  water: string
  line: string
  /** The page's background; also drawn around routes to set them off from the map */
  paper: string
  text: string
  quietText: string
  /** For the dot at the centre */
  brand: string
  titleFont: string
  textFont: string
  /** Pixels for one rem */
  rem: number
}

export function readMapTheme(canvas: HTMLCanvasElement): MapTheme {
  const page = getComputedStyle(document.documentElement)
  return {
    land: resolveCssColor('--map-land'),
    road: resolveCssColor('--map-road'),
    water: resolveCssColor('--map-water'),
    line: resolveCssColor('--map-line'),
    paper: resolveCssColor('--background'),
    brand: resolveCssColor('--brand'),
    text: resolveCssColor('--foreground'),
    quietText: resolveCssColor('--muted-foreground'),
    titleFont: page.getPropertyValue('--font-title'),
    textFont: getComputedStyle(canvas).fontFamily,
    rem: Number.parseFloat(page.fontSize),
  }
}

const mixed = new Map<string, string>()

/** The opaque colour that looks like `color` on `paper` at that opacity, so that nothing below shines through */
export function mixOnPaper(color: string, paper: string, opacity: number): string {
  const key = [color, paper, opacity].join()
  if (!mixed.has(key)) mixed.set(key, mix(color, paper, opacity))
  return mixed.get(key)!
}

function mix(color: string, paper: string, opacity: number): string {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = 1
  const pen = canvas.getContext('2d')!
  for (const [paint, strength] of [[paper, 1] as const, [color, opacity] as const]) {
    pen.globalAlpha = strength
    pen.fillStyle = paint
    pen.fillRect(0, 0, 1, 1)
  }
  const [red, green, blue] = pen.getImageData(0, 0, 1, 1).data
  return `rgb(${red}, ${green}, ${blue})`
}
