/**
 * The sample world from which the local service answers. Every browser journey has a world of its own, usually named by
 * the cookie `sample-world`, so that journeys don't disturb each other.
 */
export interface World {
  /** Milliseconds by which this world's clock runs ahead of the machine's. */
  clockOffset: number
  /** When a request last used this world, by the machine's clock */
  lastUsedAt: number
  now(): Date
  /** What the service stores in this world, by name; see `worldPart`. */
  parts: Map<string, unknown>
}

/** On `globalThis`, so that worlds survive when the service's code is edited and loaded again */
const worlds: Map<string, World> = ((
  globalThis as { strivonSampleWorlds?: Map<string, World> }
).strivonSampleWorlds ??= new Map())

export function createWorld(): World {
  const world: World = {
    clockOffset: 0,
    lastUsedAt: 0,
    now: () => new Date(Date.now() + world.clockOffset),
    parts: new Map(),
  }
  return world
}

const MAX_WORLDS = 24
/** A world is kept at least this long after its last request, even if there are too many worlds: journeys may pause. */
const KEPT_MS = 150_000
/** For requests that name no world; it is never deleted. */
const DEFAULT_WORLD = 'default'

/**
 * Creates the world if it doesn't exist yet. If there are too many worlds, deletes the one that was unused for the
 * longest time, but not within `KEPT_MS` of its last request.
 */
export function worldNamed(name: string): World {
  const world = worlds.get(name) ?? createWorld()
  world.lastUsedAt = Date.now()
  worlds.delete(name)
  worlds.set(name, world)
  const oldest = [...worlds].find(([other]) => other !== DEFAULT_WORLD)
  if (worlds.size > MAX_WORLDS && oldest && Date.now() - oldest[1].lastUsedAt > KEPT_MS)
    worlds.delete(oldest[0])
  return world
}

/**
 * Declares data that each world has of its own, and returns its getter. The data is created on first use, so that a
 * world never creates what it doesn't need.
 */
export function worldPart<T>(name: string, make: (world: World) => T): (world: World) => T {
  return (world) => {
    if (!world.parts.has(name)) world.parts.set(name, make(world))
    return world.parts.get(name) as T
  }
}
