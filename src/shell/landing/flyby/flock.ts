/** A bird that flies across the landing page. Times are in seconds. */
export interface FlybyBird {
  accessory: 'baton' | 'whistle' | 'cap' | 'tasuki'
  /** Its vertical position in the lanes, from 0 at the top to 30 */
  lane: number
  delay: number
  /** Of one wingbeat */
  wingDuration: number
}

const FIRST_DELAY = 0.25
export const FLIGHT_SECONDS = 2.8

export function pickFlybyBirds(random: () => number = Math.random): FlybyBird[] {
  const count = 1 + Math.floor(random() * 4)
  const accessories = shuffled(['baton', 'whistle', 'cap', 'tasuki'] as const, random)
  const lanes = shuffled([3, 9, 21, 27], random)
  let delay = FIRST_DELAY
  return accessories.slice(0, count).map((accessory, index) => {
    if (index > 0) delay += 0.24 + random() * 0.12
    return { accessory, lane: lanes[index]!, delay, wingDuration: 0.54 + random() * 0.12 }
  })
}

function shuffled<T>(values: readonly T[], random: () => number): T[] {
  const mixed = [...values]
  for (let last = mixed.length - 1; last > 0; last -= 1) {
    const other = Math.floor(random() * (last + 1))
    ;[mixed[last], mixed[other]] = [mixed[other]!, mixed[last]!]
  }
  return mixed
}

/** The flight over a page of this width, from left to right. Times are in seconds, lengths in px. */
export function planFlight(width: number, birds: readonly FlybyBird[]) {
  const isWide = width >= 768
  /** Room for the speed lines behind a bird */
  const trail = isWide ? 64 : 48
  const birdWidth = 144
  const start = -0.7 * width + birdWidth + trail
  const end = 1.4 * width + birdWidth + trail
  /** When the first bird is at this share of the width */
  const passes = (share: number) => FIRST_DELAY + ((share * width - start) / (end - start)) * FLIGHT_SECONDS
  const lastFollows = (birds.at(-1)?.delay ?? FIRST_DELAY) - FIRST_DELAY
  const leavesAt = passes(1) + lastFollows
  return {
    birdWidth,
    trail,
    /** The height of all lanes together */
    lanesHeight: isWide ? 144 : 112,
    passes,
    entersAt: passes(0),
    leavesAt,
    endsAt: leavesAt + 2.7,
  }
}

export type Flight = ReturnType<typeof planFlight>

/** A scattered value from 0 to 1 that is the same on every visit */
export function pseudoRandomFraction(index: number): number {
  const value = Math.sin(index * 127.1 + 311.7) * 43758.5453
  return value - Math.floor(value)
}
