/*
 * Measures and paints the marks on the map. The sizes from `markSizeOf` let the placing code keep
 * marks apart, and `drawMarks` then paints them at the offsets chosen there. Both set the font
 * through `setFont`, so text takes up the width that was measured for it.
 */
import { toPixels, type Camera } from './camera'
import type { MapTheme } from './ink'
import type { Mark, PlacedMark } from './marks'

type Pen = CanvasRenderingContext2D

function fontOf(kind: Mark['kind'], { rem, textFont, titleFont }: MapTheme): string {
  if (kind === 'place') return `600 ${0.87 * rem}px ${titleFont}`
  return `${kind === 'km' ? 650 : 600} ${0.8 * rem}px ${textFont}`
}

/** The diameter of the disc with a lap's number */
export const lapMarkSize = ({ rem }: MapTheme) => 1.35 * rem

/** Width and height in pixels */
export function markSizeOf({ kind, text }: Mark, ink: MapTheme, pen: Pen): [width: number, height: number] {
  if (kind === 'lap') return [lapMarkSize(ink), lapMarkSize(ink)]
  if (kind === 'start' || kind === 'end' || kind === 'centre') return [16, 16]
  setFont(pen, kind, ink)
  const { width } = pen.measureText(text)
  // The extra 12 px leave 6 at each end for the rounded sides of the label.
  return kind === 'label' ? [width + 12, ink.rem * 1.25] : [width, ink.rem * 0.8]
}

function setFont(pen: Pen, kind: Mark['kind'], ink: MapTheme) {
  pen.font = fontOf(kind, ink)
  pen.letterSpacing = kind === 'place' ? '0.1em' : '0px'
}

export function drawMarks(pen: Pen, camera: Camera, marks: PlacedMark[], ink: MapTheme) {
  pen.textAlign = 'center'
  pen.textBaseline = 'middle'
  pen.lineJoin = 'round'
  // Marks placed first are painted last, so they lie on top where marks overlap.
  for (const mark of [...marks].reverse()) {
    const [x, y] = toPixels(camera, mark.x, mark.y)
    // The offset is in pixels and added after the conversion, so it doesn't grow with the zoom.
    draw(pen, mark, x + mark.right, y + mark.down, ink)
  }
}

function draw(
  pen: Pen,
  { kind, text, color, width, height }: PlacedMark,
  x: number,
  y: number,
  ink: MapTheme,
) {
  const disc = (radius: number, fill: string, ring: string, ringWidth: number) => {
    pen.beginPath()
    pen.arc(x, y, radius, 0, 2 * Math.PI)
    pen.fillStyle = fill
    pen.fill()
    pen.strokeStyle = ring
    pen.lineWidth = ringWidth
    pen.stroke()
  }
  const write = (color: string) => {
    setFont(pen, kind, ink)
    pen.fillStyle = color
    pen.fillText(text, x, y + 1)
  }
  if (kind === 'start') disc(5.5, ink.paper, ink.text, 3.2)
  else if (kind === 'end') disc(6, ink.text, ink.paper, 2)
  else if (kind === 'centre') disc(6.5, ink.brand, ink.paper, 3)
  else if (kind === 'lap') {
    // The smaller radius keeps the ring within the measured size: for a width of 21.6 it is 9.8,
    // plus 0.75 for half the ring.
    disc(width / 2 - 1, ink.text, ink.paper, 1.5)
    write(ink.paper)
  } else if (kind === 'label') {
    const radius = height / 2
    pen.beginPath()
    // Two half circles, left and right; the path joins them with straight edges.
    pen.arc(x - width / 2 + radius, y, radius, Math.PI / 2, -Math.PI / 2)
    pen.arc(x + width / 2 - radius, y, radius, -Math.PI / 2, Math.PI / 2)
    pen.closePath()
    pen.fillStyle = ink.paper
    pen.fill()
    pen.strokeStyle = color || ink.text
    pen.lineWidth = 1
    pen.stroke()
    write(ink.text)
  } else if (kind === 'place') write(ink.quietText)
  else {
    setFont(pen, kind, ink)
    // The outline is drawn before the text, or it would cover the edges of the digits.
    pen.strokeStyle = ink.land
    pen.lineWidth = 3.5
    pen.strokeText(text, x, y + 1)
    write(ink.text)
  }
}
