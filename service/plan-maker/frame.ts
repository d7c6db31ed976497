import type { PlanDayProfile } from '../../src/lib/api/generated-plans.ts'
import type { DateKey } from '../../src/lib/time.ts'
import type { Aim, Phase } from './aims.ts'
import type { ReturnRamp } from './return-to-running.ts'
import { bandsOf } from './paces.ts'
import type { Arc, PlanNote, PlanRequest, PlanRunner, PlanSegment } from './records.ts'
import type { KeySessionKind } from './key-sessions.ts'

/** The data that the parts of the plan maker share: about the plan, its earlier weeks, and one week */

export interface PlanFrame {
  request: PlanRequest
  runner: PlanRunner
  aim: Aim
  /** How texts name the aim */
  aimText: string
  arc: Arc
  /** The number of the block's first week */
  first: number
  returnRamp: ReturnRamp
  threshold: number
  racePace: number
  bands: ReturnType<typeof bandsOf>
  trainingDays: Map<number, PlanDayProfile>
  hardDays: { long: number; quality: number[] }
  notes: PlanNote[]
}

/** What a new week builds on: the training before it */
export interface PlannedSoFar {
  /** The longest run so far, from which long runs grow; while returning from a break or injury, that of the last week */
  reachedKm: number
  /** The kilometres of the fullest whole week so far; while returning from a break or injury, those of the last one */
  usualKm?: number
  /** The kilometres of the last whole week that wasn't a lighter one */
  lastKm?: number
  /** Whether the kilometres have increased since the last lighter week */
  hasGrown: boolean
  counts: Partial<Record<KeySessionKind, number>>
  last: Partial<Record<KeySessionKind, PlanSegment>>
}

export interface Week {
  number: number
  phase: Phase
  dates: DateKey[]
  /** The target. The sessions may add up to slightly more, or to less if the days are too few or too short. */
  km: number
  /** The target for all seven days, even if the plan starts in the middle of this week */
  wholeKm: number
  /** Has fewer kilometres and smaller hard sessions, also before a race */
  isLighter: boolean
  isTest: boolean
  /** The share of a usual week, while returning from a break or injury */
  backShare?: number
  /** Contains nothing fast, except a race */
  isCalm: boolean
  /** A part of the long run is at race pace. */
  isLongRace: boolean
  qualities: 0 | 1 | 2
  designs: {
    id: string
    purpose: string
    note: string
    progression: string
    priority: 'required' | 'optional'
  }[]
}
