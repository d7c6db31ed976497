import type { LngLatPoint } from '../../coordinates'
import type { MapLine } from '../scene'
import { toPixels, viewportOf, type Camera } from './camera'
import { mixOnPaper, type MapTheme } from './ink'
import { pointsAt, strokeLines, type WorldLine } from './line'
import { distanceToSegment } from '../../thinning'

/** A route, or a coloured section of one, prepared for drawing */
export interface Track {
  index: number
  line: WorldLine
  color: string
  width: number
  /** Another route is selected. */
  isFaded: boolean
  /** Starts where the previous one ends */
  isContinued: boolean
  /** The next one starts at its end, or the previous one ends at its start. */
  isJoined: boolean
}

const isSame = (one: LngLatPoint, other: LngLatPoint) => one[0] === other[0] && one[1] === other[1]

export function toTracks(
  lines: MapLine[],
  toLine: (points: LngLatPoint[]) => WorldLine,
  ink: MapTheme,
): Track[] {
  const goesOn = (at: number) => {
    const [before, after] = [lines[at - 1], lines[at]]
    return Boolean(before && after && isSame(before.points.at(-1)!, after.points[0]!))
  }
  return lines.map(({ index, points, color, width, opacity }, at) => ({
    index,
    line: toLine(points),
    color: opacity === undefined ? color : mixOnPaper(color, ink.paper, opacity),
    width,
    isFaded: opacity !== undefined,
    isContinued: goesOn(at),
    isJoined: goesOn(at) || goesOn(at + 1),
  }))
}

const HALO = 2.5

export function drawTracks(
  pen: CanvasRenderingContext2D,
  camera: Camera,
  tracks: Track[],
  hovered: number | null,
  ink: MapTheme,
) {
  if (!tracks.length) return
  const widthOf = ({ index, width }: Track) => (index === hovered ? width + 2 : width)
  function stroke(lines: Track[], color: string, width: number) {
    pen.strokeStyle = color
    pen.lineWidth = width
    strokeLines(
      pen,
      lines.map(({ line }) => line),
      camera,
    )
  }

  pen.lineJoin = pen.lineCap = 'round'
  stroke(tracks, ink.paper, Math.max(...tracks.map(widthOf)) + 2 * HALO)

  // Rounds the corner between two sections, where their straight ends would leave a notch.
  for (const [at, { line, color, isContinued, width }] of tracks.entries()) {
    if (!isContinued) continue
    pen.beginPath()
    pen.arc(
      ...toPixels(camera, line.x[0]!, line.y[0]!),
      Math.min(width, tracks[at - 1]!.width) / 2,
      0,
      2 * Math.PI,
    )
    pen.fillStyle = color
    pen.fill()
  }
  // Faded lines lie below, and wide ones above narrow ones: on a stadium track, work intervals cover recoveries.
  const rankOf = (track: Track) => widthOf(track) + (track.isFaded ? 0 : 100)
  for (const track of [...tracks].sort((one, other) => rankOf(one) - rankOf(other))) {
    pen.lineCap = track.isJoined ? 'butt' : 'round'
    stroke([track], track.color, widthOf(track))
  }
}

/** The pointer hits a line that is less than this many pixels away. */
const REACH = 9

export function trackAt(tracks: Track[], camera: Camera, right: number, down: number): number | null {
  const { scale, left, top } = viewportOf(camera)
  const [atX, atY] = [left + right / scale, top + down / scale]
  let nearest = REACH / scale
  let found: number | null = null
  for (const { index, line } of tracks) {
    const { x, y } = pointsAt(line, camera.zoom)
    for (let point = 1; point < x.length; point++) {
      const distance = distanceToSegment(atX, atY, x[point - 1]!, y[point - 1]!, x[point]!, y[point]!)
      if (distance < nearest) [nearest, found] = [distance, index]
    }
  }
  return found
}
