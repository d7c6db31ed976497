import type { CorrectionWindow, LapCorrectionRecord, TrimWindow } from '../../src/lib/api/corrections.ts'
import type { IntensityZone, TrainResultItem } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { buildIsoDuration } from '../../src/lib/durations.ts'
import { normalizeSportType } from '../../src/training/workout/sport.ts'
import { paceZoneOf, type LoadProfile } from '../../src/training/zones/anchors.ts'
import type { SegmentRole } from '../../src/training/zones/segmentation.ts'
import { piecesOf, slopeFactor, type Outing, type Piece, type Stretch } from './outing.ts'

/** A finished activity, with the values from which other figures are calculated */
export interface Activity {
  /** The record that lists show */
  item: TrainResultItem
  /** The recordings from which samples and laps are made; can be several after a merge, none if only totals exist */
  outings: Outing[]
  /** The training load in each of `LOAD_BANDS`, in their order; empty if only totals exist */
  bandLoads: number[]
  /** The best time in seconds for each of `EFFORT_DISTANCES`, 0 if there is none; empty if it isn't a recorded run */
  bestTimes: number[]
  /** The usual load of this runner's runs at that time; null if it isn't known or needed */
  usualLoad: number | null
  /** Roles that the runner has corrected, by the segment's `roleKey` */
  roles?: Readonly<Record<string, SegmentRole>>
  /** The activities that were merged into this one */
  parts?: Activity[]
  corrections?: Corrections
}

/** What was corrected in an activity. Each change applies all corrections to the original recording again. */
export interface Corrections {
  /** The activity as it was recorded */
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

/** The zones in each band of the load trend, by the band's field name */
export const LOAD_BANDS = {
  aerobicBaseLoad: ['Z1', 'Z2'],
  thresholdLoad: ['Z3', 'Z4'],
  severeDomainLoad: ['Z5'],
  speedActivationLoad: ['Z6'],
  sprintNeuromuscularLoad: ['Z7'],
} satisfies Record<string, IntensityZone[]>

/** The service's name for the kind of training in each zone */
export const TRAINING_CLASSES: Record<IntensityZone, string> = {
  Z1: 'RECOVERY',
  Z2: 'AEROBIC_BASE',
  Z3: 'THRESHOLD_OR_STEADY',
  Z4: 'THRESHOLD_OR_STEADY',
  Z5: 'SEVERE_DOMAIN_INTERVAL',
  Z6: 'SPEED_EXPOSURE',
  Z7: 'SPRINT_PROXY',
}

/** Uses the pace that the same effort would give on flat ground. */
export function lapZone(
  { metres, seconds, ascent, descent }: Pick<Stretch, 'metres' | 'seconds' | 'ascent' | 'descent'>,
  profile: LoadProfile,
): IntensityZone {
  const pace = metres && (seconds * 1000) / metres / slopeFactor(ascent, descent, metres)
  return paceZoneOf(pace, profile) ?? 'Z1'
}

/** The pieces of several outings, joined into one recording with pauses between them */
export function joinedPieces(outings: readonly Outing[]): Piece[] {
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
