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
          // An open-ended band has one limit. Plans write "slower than this" as `fast` alone, pictures as `slow` alone.
          fast: slow && (fast ?? slow),
          slow: fast && (slow ?? fast),
        })),
      },
    }
  },
} satisfies ConceptPicture
