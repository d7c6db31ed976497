import { thresholdToday } from '../../figures/ability.ts'
import { bandsOf } from '../../plan-maker/paces.ts'
import type { ConceptPicture } from '../index.ts'

export default {
  concept: 'intensity_zones',
  draw(glance) {
    const threshold = thresholdToday(glance)
    if (!threshold) return { data: {} }
    return {
      data: {
        paceBands: bandsOf(threshold).map(({ key, zone, name, fast, slow }) => ({
          key,
          zone,
          name,
          // An open-ended band has one limit. In the plan `fast` alone means "slower than this", in the picture `slow`.
          fast: slow && (fast ?? slow),
          slow: fast && (slow ?? fast),
        })),
      },
    }
  },
} satisfies ConceptPicture
