import type { CorrectionWindow, LapCorrectionRecord, TrimWindow } from '../../src/lib/api/corrections.ts'
import type { IntensityZone, TrainResultItem } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { buildIsoDuration } from '../../src/lib/durations.ts'
import { normalizeSportType } from '../../src/training/workout/sport.ts'
import { paceZoneOf, type LoadProfile } from '../../src/training/zones/anchors.ts'
import type { SegmentRole } from '../../src/training/zones/segmentation.ts'
import { piecesOf, slopeFactor, type Outing, type Piece, type Stretch } from './outing.ts'

/** A finished activity with what other figures are made of. */
export interface Activity {
  /** As lists hold it */
  item: TrainResultItem
  /** What its samples and laps are made from: several after a merge, none for an entry by hand */
  outings: Outing[]
  /** Training load by intensity, see `LOAD_BANDS` */
  bandLoads: number[]
  /** Seconds for each of `EFFORT_DISTANCES`, 0 where it was too short */
  bestTimes: number[]
  /** What a run mostly weighed for this runner until then, null while nobody could tell */
  usualLoad: number | null
  /** What the runner says that laps were, by the segment's `roleKey` */
  roles?: Readonly<Record<string, SegmentRole>>
  /** What a merged activity was before */
  parts?: Activity[]
  corrections?: Corrections
}

/** What the runner set right of one activity. All of it is done anew to what the watch recorded. */
export interface Corrections {
  /** As the watch recorded it */
  original: Activity
  trim?: TrimWindow
  heartRate?: {
    id: number
    windows: Pick<CorrectionWindow, 'fromSecond' | 'toSecond'>[]
    createdBy: 'USER' | 'AI' | 'AUTO'
  }
  laps?: LapCorrectionRecord
}

export const dayOf = ({ item }: Activity): DateKey => item.trainResult.date.slice(0, 10)
export const kilometresOf = ({ item }: Activity) => item.summary?.distance ?? 0
export const isRun = ({ item }: Activity) => normalizeSportType(item.trainResult.activityType) === 'RUN'

/** The zones that share a band of the load trend, by the band's field. */
export const LOAD_BANDS = {
  aerobicBaseLoad: ['Z1', 'Z2'],
  thresholdLoad: ['Z3', 'Z4'],
  severeDomainLoad: ['Z5'],
  speedActivationLoad: ['Z6'],
  sprintNeuromuscularLoad: ['Z7'],
} satisfies Record<string, IntensityZone[]>

/** The zone's name among the service's training classes */
export const TRAINING_CLASSES: Record<IntensityZone, string> = {
  Z1: 'RECOVERY',
  Z2: 'AEROBIC_BASE',
  Z3: 'THRESHOLD_OR_STEADY',
  Z4: 'THRESHOLD_OR_STEADY',
  Z5: 'SEVERE_DOMAIN_INTERVAL',
  Z6: 'SPEED_EXPOSURE',
  Z7: 'SPRINT_PROXY',
}

/** Uphill the effort counts, as if the way had been level. */
export function lapZone(
  { metres, seconds, ascent, descent }: Pick<Stretch, 'metres' | 'seconds' | 'ascent' | 'descent'>,
  profile: LoadProfile,
): IntensityZone {
  const pace = metres && (seconds * 1000) / metres / slopeFactor(ascent, descent, metres)
  return paceZoneOf(pace, profile) ?? 'Z1'
}

/** The pieces of several outings in a row, as one recording with a pause between them. */
export function piecesOfAll(outings: readonly Outing[]): Piece[] {
  if (outings.length === 1) return piecesOf(outings[0]!)
  const all: Piece[] = []
  for (const outing of outings) {
    const last = all.at(-1)
    const startM = last ? last.startM + last.metres : 0
    const startS = Math.round((outing.startedAt - outings[0]!.startedAt) / 1000)
    const lap = last ? last.lap + 1 : 0
    if (last) last.pause = startS - last.startS - last.seconds
    for (const piece of piecesOf(outing)) {
      all.push({
        ...piece,
        lap: piece.lap + lap,
        startM: piece.startM + startM,
        startS: piece.startS + startS,
      })
    }
  }
  return all
}

export const isoDuration = (seconds: number) =>
  buildIsoDuration(Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60)
