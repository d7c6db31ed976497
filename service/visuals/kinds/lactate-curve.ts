/*
 * Marks the threshold pace and heart rate as one point, labelled by whether a profile threshold
 * exists; without a pace the marker list is empty.
 */
import { abilityFigures, profileThreshold, thresholdToday } from '../../figures/ability.ts'
import type { ConceptPicture } from '../index.ts'

export default {
  concept: 'lactate_curve',
  draw(glance) {
    const { thresholdHr } = abilityFigures(glance)
    const pace = thresholdToday(glance)
    if (!pace) return { markers: [] }
    const source = profileThreshold(glance) ? '训练档案' : '近 90 天的最快一段'
    return { markers: [{ key: 'lt2', paceSecPerKm: pace, heartRate: thresholdHr, source }] }
  },
} satisfies ConceptPicture
