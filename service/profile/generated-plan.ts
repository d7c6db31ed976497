import { formatClock } from '../../src/lib/durations.ts'
import type { PaceBand } from '../../src/training/inputs/wheels.ts'
import { ZONE_KEYS, zoneName } from '../../src/training/workout/sport.ts'
import { readPaceAnchors, zone1PaceLimit, zone2PaceLimit } from '../../src/training/zones/anchors.ts'
import type { Person, SampleName } from '../people.ts'
import { loadProfile } from '../runs/fitness.ts'
import { RUNNERS } from '../runs/runners.ts'

/** Every zone reaches from one anchor of the runner to the next. */
function paceBandTable(threshold: number): (PaceBand & { text: string })[] {
  const { lt1, lt2, critical, mas, speedEndurance, shortSpeed } = readPaceAnchors(loadProfile(threshold))
  const limits = [
    zone1PaceLimit(lt2),
    zone2PaceLimit(lt2),
    lt1,
    lt2,
    critical,
    mas,
    speedEndurance,
    shortSpeed,
  ]
  return ZONE_KEYS.map((zone, place) => {
    const [slow, fast] = [Math.round(limits[place]!), Math.round(limits[place + 1]!)]
    const text = `${formatClock(fast)}–${formatClock(slow)}`
    return { key: zone, zone, name: zoneName(zone, 'RUNNING_PACE'), fast, slow, text }
  })
}

/** The plan of whoever has sessions ahead, as far as the client reads it */
export function generatedPlanOf({ id, name }: Person) {
  const runner = RUNNERS[name as SampleName]
  return runner?.planned
    ? { id, planResultJson: { paceBandTable: paceBandTable(runner.threshold(1)) } }
    : null
}
