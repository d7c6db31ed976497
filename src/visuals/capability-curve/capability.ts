/*
 * Turns loosely typed data into a `Capability` with a dependable shape. What is missing is treated
 * by its use: speeds get defaults, efforts without a time or pace are dropped, and details of the
 * profile context are left out. `readCapability` builds the whole and leaves the nested context to
 * `contextIn`, which picks its fields by key through `numbers` and `texts`.
 */
import { fieldsIn, numberIn, recordsIn, textIn, type Fields } from '../frame/record'
import type { CriticalSpeed } from './pace-model'
import type { CapabilityProfileContext } from './profile-context'
import type { CapabilityRace } from './race'

/** Reads what the coach's tools report about a runner's speed. */

export interface Effort {
  /** Seconds */
  t: number
  /** Seconds per kilometre */
  pace: number
  /** Whether it is the runner's best ever over this distance, not only the best recent one */
  best: boolean
}

export interface Era extends CriticalSpeed {
  key: string
  label: string
}

export interface Capability extends CriticalSpeed {
  efforts: Effort[]
  eras: Era[]
  predictions: CapabilityRace[]
  /** Index of the prediction that is shown first; -1 if there are none */
  firstRace: number
  context: CapabilityProfileContext | null
}

/** Used in place of missing values */
const UNKNOWN: CriticalSpeed = { cs: 4, dPrime: 200 }

/**
 * Each value falls back on its own: a record with only `cs` keeps it and gets a `dPrime` of 200.
 */
const speedIn = ({ cs, dPrime }: Fields): CriticalSpeed => ({
  cs: numberIn(cs) ?? UNKNOWN.cs,
  dPrime: numberIn(dPrime) ?? UNKNOWN.dPrime,
})

/**
 * Leaves out a key whose value is undefined instead of storing it. A pace band where only `fast`
 * can be read has no key `slow` at all.
 */
const known = <Key extends string, Value>(keys: readonly Key[], read: (key: Key) => Value | undefined) =>
  Object.fromEntries(
    keys.map((key) => [key, read(key)]).filter(([, value]) => value !== undefined),
  ) as Partial<Record<Key, Value>>
const numbers = <Key extends string>(fields: Fields, ...keys: Key[]) =>
  known(keys, (key) => numberIn(fields[key]))
/**
 * An empty text counts as missing, so its key is left out too.
 */
const texts = <Key extends string>(fields: Fields, ...keys: Key[]) =>
  known(keys, (key) => textIn(fields[key]) || undefined)

function contextIn(value: unknown): CapabilityProfileContext | null {
  const context = fieldsIn(value)
  // Null means that there are no fields at all. With at least one, the nested parts all exist,
  // though they may be empty, so `injury.active` can be read without a check.
  if (!Object.keys(context).length) return null
  const [reserve, goal, injury] = [context.speedReserve, context.goalRace, context.injury].map(fieldsIn)
  return {
    ...numbers(context, 'vdot'),
    ...texts(context, 'vdotSource'),
    speedReserve: {
      ...texts(reserve!, 'label'),
      ...numbers(reserve!, 'pb200Sec', 'pb400Sec', 'pb800Sec', 'pb1500Sec', 'fade400Sec', 'fade800Sec'),
    },
    goalRace: { ...texts(goal!, 'name', 'type'), ...numbers(goal!, 'daysToRace') },
    injury: {
      active: injury!.active === true,
      ...texts(injury!, 'site', 'statusLabel', 'summary'),
      ...numbers(injury!, 'recoveryPaceCeilingSec'),
    },
    enduranceBase: numbers(fieldsIn(context.enduranceBase), 'weeklyAvgKm', 'longestKm'),
    paceBands: recordsIn(context.paceBands).map((band) => ({
      ...texts(band, 'key', 'zone', 'name', 'text'),
      ...numbers(band, 'fast', 'slow'),
    })),
  }
}

export function readCapability(data: Fields): Capability {
  const predictions = recordsIn(data.predictions).map((race): CapabilityRace => ({
    label: textIn(race.label),
    meters: numberIn(race.meters) ?? 0,
    model: textIn(race.model),
    seconds: numberIn(race.seconds),
    reliable: race.reliable === true,
  }))
  // An empty label never matches, even if the default label is empty too. Without a match the
  // second prediction comes first: of five, min(1, 4) = 1; a single one gives min(1, 0) = 0, and
  // none min(1, -1) = -1.
  const named = predictions.findIndex(({ label }) => label && label === textIn(data.defaultRaceLabel))
  return {
    ...speedIn(data),
    efforts: recordsIn(data.efforts)
      .flatMap(({ t, pace, best }) => {
        const [seconds, secondsPerKm] = [numberIn(t), numberIn(pace)]
        // A zero is dropped like a missing value.
        return seconds && secondsPerKm ? [{ t: seconds, pace: secondsPerKm, best: best === true }] : []
      })
      .sort((one, other) => one.t - other.t),
    eras: recordsIn(data.eras).map((era) => ({
      key: textIn(era.key),
      label: textIn(era.label),
      ...speedIn(era),
    })),
    predictions,
    firstRace: named >= 0 ? named : Math.min(1, predictions.length - 1),
    context: contextIn(data.profileContext),
  }
}
