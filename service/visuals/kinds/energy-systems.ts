import { nextRace } from '../../figures/races.ts'
import type { ConceptPicture } from '../index.ts'

export default {
  concept: 'energy_systems',
  draw(glance) {
    // Races and their target times aren't for others.
    const race = glance.readers ? null : nextRace(glance)
    return { data: race ? { goalEvent: race.name, goalSeconds: race.wanted || race.forecast } : {} }
  },
} satisfies ConceptPicture
