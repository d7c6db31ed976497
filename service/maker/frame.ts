import type { PlanDayProfile } from '../../src/lib/api/generated-plans.ts'
import type { DateKey } from '../../src/lib/time.ts'
import type { Aim, Phase } from './aims.ts'
import { bandsOf } from './paces.ts'
import type { Arc, PlanNote, PlanRequest, PlanSegment, Runner } from './records.ts'
import type { Kind } from './words.ts'

/** What all weeks of a plan share, what it has asked for so far, and what one week is for */

export interface Frame {
  request: PlanRequest
  runner: Runner
  aim: Aim
  /** As sentences name it */
  aimText: string
  arc: Arc
  threshold: number
  racePace: number
  bands: ReturnType<typeof bandsOf>
  open: Map<number, PlanDayProfile>
  hard: { long: number; quality: number[] }
  notes: PlanNote[]
}

/** What the plan has asked for so far */
export interface Course {
  longestKm: number
  /** Of the last week that wasn't a lighter one */
  usualKm: number
  counts: Partial<Record<Kind, number>>
  last: Partial<Record<Kind, PlanSegment>>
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
  /** From an injury */
  isReturning: boolean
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
