/**
 * The sample world that the local service answers from. Every browser journey takes a world of its own, named by
 * the cookie `sample-world`, and disturbs nobody.
 */
export interface World {
  /** Milliseconds by which this world's clock runs ahead of the machine's. */
  clockOffset: number
  /** By the machine's clock */
  askedAt: number
  now(): Date
  /** What the route files keep, by name; see `worldPart`. */
  parts: Map<string, unknown>
}

/** On `globalThis`, so that edited service code meets the world it left. */
const worlds: Map<string, World> = ((
  globalThis as { strivonSampleWorlds?: Map<string, World> }
).strivonSampleWorlds ??= new Map())

export function createWorld(): World {
  const world: World = {
    clockOffset: 0,
    askedAt: 0,
    now: () => new Date(Date.now() + world.clockOffset),
    parts: new Map(),
  }
  return world
}

const MOST_WORLDS = 24
/** However many there are, a journey may wait as long for what comes after a pause. */
const KEPT_MS = 150_000
/** Everybody's who names none */
const LASTING = 'default'

/** Of many worlds those are forgotten that nobody has asked for the longest. */
export function worldNamed(name: string): World {
  const world = worlds.get(name) ?? createWorld()
  world.askedAt = Date.now()
  worlds.delete(name)
  worlds.set(name, world)
  const oldest = [...worlds].find(([other]) => other !== LASTING)
  if (worlds.size > MOST_WORLDS && oldest && Date.now() - oldest[1].askedAt > KEPT_MS)
    worlds.delete(oldest[0])
  return world
}

/**
 * Declares what a route file keeps in each world and gives its getter. It is made on first use, so a world costs
 * only what is asked of it.
 */
export function worldPart<T>(name: string, make: (world: World) => T): (world: World) => T {
  return (world) => {
    if (!world.parts.has(name)) world.parts.set(name, make(world))
    return world.parts.get(name) as T
  }
}
