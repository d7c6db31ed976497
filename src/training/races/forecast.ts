import { isRecord, positiveNumberOrNull } from '@/lib/checks'
import { snakeCase } from '../zones/anchors'

/** The race times that the service predicts for the runner */

const PREDICTED_KM: Record<string, number> = { '5k': 5, '10k': 10, halfMarathon: 21.0975, marathon: 42.195 }

const valueOf = (record: unknown, key: string) =>
  isRecord(record) ? (record[snakeCase(key)] ?? record[key]) : undefined

/**
 * In seconds; if the distance has no prediction, estimated from those of two neighbouring distances. Null without a
 * distance, or with fewer than two predictions.
 */
export function raceForecast(orvPower: unknown, km: number | null): number | null {
  const predictions = valueOf(orvPower, 'racePredictions')
  const known = Object.entries(PREDICTED_KM).flatMap(([key, distance]) => {
    const seconds = positiveNumberOrNull(valueOf(valueOf(predictions, key), 'timeS'))
    return seconds ? [{ x: Math.log(distance), y: Math.log(seconds) }] : []
  })
  if (known.length < 2 || !positiveNumberOrNull(km)) return null
  const x = Math.log(km!)
  const next = known.findIndex((point) => point.x >= x)
  const after = next < 0 ? known.length - 1 : Math.max(1, next)
  const [one, other] = [known[after - 1]!, known[after]!]
  return Math.exp(one.y + ((x - one.x) / (other.x - one.x)) * (other.y - one.y))
}
