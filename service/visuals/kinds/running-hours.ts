/*
 * Draws the hours at which runs start as rays around a 24-hour dial and returns it as an SVG
 * image. Ray lengths are relative to the busiest hour, which also gets the accent colour, the
 * title and the text in the centre. The image is cropped in height to what the rays reach, so the
 * view box and the stated height must come from the same `reach`.
 */
import { hourName, startHours } from '../../figures/hours.ts'
import type { ChartPicture } from '../index.ts'

const SIZE = 320
const CENTRE = SIZE / 2
const RING = 92
const LONGEST = 60

/** Coordinates on a dial of 24 hours with midnight at the top */
function pointAt(hour: number, radius: number): string {
  // Hour 0 points up and hour 6 to the right, since SVG's y axis runs downwards and the cosine is
  // subtracted.
  const angle = (hour / 24) * 2 * Math.PI
  return `${(CENTRE + radius * Math.sin(angle)).toFixed(1)} ${(CENTRE - radius * Math.cos(angle)).toFixed(1)}`
}

/**
 * Only returned as text beside the image; nothing here runs it. Its numbers repeat RING and
 * LONGEST and have to change with them.
 */
const CODE = `hours = runs.start.dt.hour.value_counts().reindex(range(24), fill_value=0)
dial(hours, ring=92, longest=60)`

/** None of the client's charts can show this, so the coach draws it with code of his own. */
export default {
  chart: 'running_hours',
  isSlow: true,
  draw(glance) {
    const counts = startHours(glance)
    if (!counts) return null
    const most = Math.max(...counts)
    // When hours tie, the earliest is taken.
    const usual = counts.indexOf(most)
    const rays = counts.map((count, hour) => {
      const color = hour === usual ? 'var(--brand, currentColor)' : 'currentColor'
      // With 3 runs against 12 in the busiest hour, the ray ends at 92 + 15 = 107. Adding half an
      // hour to the angle puts each ray in the middle of its hour.
      const end = RING + (LONGEST * count) / most
      return count
        ? `<path d="M${pointAt(hour + 0.5, RING)}L${pointAt(hour + 0.5, end)}" stroke="${color}" stroke-width="13"/>`
        : ''
    })
    // How far a ray's end lies above or below the centre. Sideways rays add almost nothing, so a
    // dial of morning and evening runs stays low.
    const height = (hour: number) =>
      Math.abs(Math.cos(((hour + 0.5) / 12) * Math.PI)) * (RING + (LONGEST * counts[hour]!) / most)
    // Never less than the ring itself, plus 8 units so that the wide strokes aren't cut off.
    const reach = Math.ceil(Math.max(RING, ...counts.map((_, hour) => height(hour)))) + 8
    const names = [0, 6, 12, 18].map((hour) => {
      const [x, y] = pointAt(hour, RING - 16).split(' ')
      return `<text x="${x}" y="${Number(y) + 4}">${hour}</text>`
    })
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 ${CENTRE - reach} ${SIZE} ${2 * reach}" font-family="inherit">
<circle cx="${CENTRE}" cy="${CENTRE}" r="${RING}" fill="none" stroke="currentColor"/>${rays.join('')}
<g fill="currentColor" font-size="12" text-anchor="middle">${names.join('')}
<text x="${CENTRE}" y="${CENTRE + 8}" font-size="24" font-weight="650">${hourName(usual)}</text></g></svg>`
    return {
      title: `多半${hourName(usual)}出门`,
      codeImage: {
        svg,
        width: SIZE,
        height: 2 * reach,
        alt: `一天 24 小时里出门跑步的时刻，${hourName(usual)}最多`,
        code: CODE,
      },
      guide: { findings: [{ label: '最常', text: `${hourName(usual)}，${most} 次`, tone: 'good' }] },
    }
  },
} satisfies ChartPicture
