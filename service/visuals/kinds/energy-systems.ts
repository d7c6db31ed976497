import { nextRace } from '../../figures/races.ts'
import type { ConceptPicture } from '../index.ts'

export default {
  concept: 'energy_systems',
  draw(glance) {
    const race = nextRace(glance)
    return { data: race ? { goalEvent: race.name, goalSeconds: race.wanted || race.forecast } : {} }
  },
} satisfies ConceptPicture
