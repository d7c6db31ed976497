import type { PlanDayProfile } from '../../src/lib/api/generated-plans.ts'
import type { DateKey } from '../../src/lib/time.ts'
import type { Aim, Phase } from './aims.ts'
import type { ReturnRamp } from './return-to-running.ts'
import { bandsOf } from './paces.ts'
import type { Arc, PlanNote, PlanRequest, PlanRunner, PlanSegment } from './records.ts'
import type { QualityKind } from './words.ts'

/** What all weeks of a plan share, what it has asked for so far, and what one week is for */

export interface PlanFrame {
  request: PlanRequest
  runner: PlanRunner
  aim: Aim
  /** As sentences name it */
  aimText: string
  arc: Arc
  /** Number of the block's first week */
  first: number
  back: ReturnRamp
  threshold: number
  racePace: number
  bands: ReturnType<typeof bandsOf>
  open: Map<number, PlanDayProfile>
  hard: { long: number; quality: number[] }
  notes: PlanNote[]
}

/** What the plan has asked for so far */
export interface PlannedSoFar {
  /** Lately, which after a break or an injury is since the plan began: what runs grow from */
  reachedKm: number
  /** Of the fullest whole week so far; on the way back, of the last one */
  usualKm?: number
  /** Of the last whole week that wasn't a lighter one */
  lastKm?: number
  /** Since the last lighter week */
  hasGrown: boolean
  counts: Partial<Record<QualityKind, number>>
  last: Partial<Record<QualityKind, PlanSegment>>
}

export interface Week {
  number: number
  phase: Phase
  dates: DateKey[]
  /** Planned; what the days hold may be a little off */
  km: number
  /** As if all seven days were in it */
  wholeKm: number
  /** Repeats what was trained, with less of it */
  isLighter: boolean
  isTest: boolean
  /** Of a usual week, on the way back from a break or an injury */
  backShare?: number
  /** Nothing in it is fast. */
  isCalm: boolean
  /** The long run holds race pace. */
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
