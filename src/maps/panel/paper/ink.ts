import { resolveCssColor } from '@/ui/color'

/** The theme's colours as they are now */
export interface Ink {
  land: string
  road: string
  water: string
  line: string
  /** Around the routes, so that they stand clear of the ground */
  paper: string
  text: string
  quietText: string
  /** Points at something */
  brand: string
  titleFont: string
  textFont: string
  /** Pixels for one rem */
  rem: number
}

export function readInk(canvas: HTMLCanvasElement): Ink {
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

/** The colour as it looks on the paper at that opacity, but covering what lies under it. */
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
