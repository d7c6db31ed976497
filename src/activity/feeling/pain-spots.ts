import { injurySpots } from '@/training/body/sites'
import { isSameSpot, SPOT_TARGETS, type BodySpot } from '@/training/body/spots'
import { joinPainLocations, splitPainLocations } from './answers'

/** Places that hurt, as words and on the body map: 左膝、右跟腱. */

const TARGETS = Object.values(SPOT_TARGETS).flat()

/** Also finds places that the runner named in their own words; empty if the map doesn't have the place */
function spotsOf(place: string): BodySpot[] {
  const target = TARGETS.find(({ name }) => name === place)
  return target ? [target.spot] : injurySpots({ bodySite: place })
}

export const painSpotsOf = (places: string): BodySpot[] => splitPainLocations(places).flatMap(spotsOf)

/** Adds the spot's name, or removes the words that mean this spot. */
export function withSpotToggled(places: string, spot: BodySpot): string {
  const named = splitPainLocations(places)
  const others = named.filter((place) => !spotsOf(place).some((other) => isSameSpot(other, spot)))
  const { name } = TARGETS.find((target) => isSameSpot(target.spot, spot)) ?? {}
  return joinPainLocations(others.length < named.length || !name ? others : [...named, name])
}
