/*
 * Shows how the training load of the last four weeks has grown and sums it up in one line, chosen
 * by the latest load ratio and the number of risky days.
 */
import { LOAD_RATIO_BANDS, loadSafetyOf } from '../../../src/activity/overview/load-days.ts'
import { shiftDateKey } from '../../../src/lib/time.ts'
import type { LoadSafety } from '../../../src/visuals/load-safety/load-safety.ts'
import { activitiesOf } from '../../figures/glance.ts'
import { loadTrend } from '../../training/loads.ts'
import type { SignaturePicture } from '../index.ts'

const DAYS = 28

function messageOf({ days, riskDays }: LoadSafety['data']): string {
  // Days without a ratio are skipped, so this is the last known one. With none at all, 0 falls
  // below the high band.
  const latest = days.flatMap(({ ratio }) => ratio ?? []).at(-1) ?? 0
  const high = LOAD_RATIO_BANDS.find(({ key }) => key === 'high')!
  if (latest >= high.from) return riskDays ? `有 ${riskDays} 天加得太急，还没落下来` : '这几天加得有点快'
  return riskDays ? `${riskDays} 天加得太急，已降下来` : '负荷加得稳'
}

export default {
  kind: 'load_safety',
  draw(glance) {
    const { world, today } = glance
    // Both ends count, so 28 days begin 27 days before today.
    const range = { from: shiftDateKey(today, 1 - DAYS), to: today, today }
    const safety = loadSafetyOf(loadTrend(world, activitiesOf(glance), range).days)
    if (!safety) return null
    return { headline: messageOf(safety.data), ...safety.data }
  },
} satisfies SignaturePicture
