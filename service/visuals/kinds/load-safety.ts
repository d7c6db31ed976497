import { loadSafetyOf } from '../../../src/activity/overview/load-days.ts'
import { shiftDateKey } from '../../../src/lib/time.ts'
import { activitiesOf } from '../../figures/glance.ts'
import { loadTrend } from '../../training/loads.ts'
import type { SignaturePicture } from '../index.ts'

const DAYS = 28

export default {
  kind: 'load_safety',
  draw(glance) {
    const { world, today } = glance
    const range = { from: shiftDateKey(today, 1 - DAYS), to: today, today }
    const safety = loadSafetyOf(loadTrend(world, activitiesOf(glance), range).days)
    if (!safety) return null
    const { riskDays } = safety.data
    return { headline: riskDays ? `有 ${riskDays} 天加得太急` : '负荷加得稳', ...safety.data }
  },
} satisfies SignaturePicture
