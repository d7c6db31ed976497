import { shallowRef } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import { onAccountChange } from '@/lib/session'
import type { DateKey } from '@/lib/time'

/** Any room has a session or a race written; the frame shows the dialog for it. */

export interface Writing {
  what: 'session' | 'race'
  /** What is changed; null for a new one */
  plan: TrainSet | null
  /** The day that a new one is for; without it today */
  date?: DateKey
}

/** A new object each time, so that each gets a dialog of its own */
export const writing = shallowRef<Writing | null>(null)
onAccountChange(() => {
  writing.value = null
})

export const addPlan = (date?: DateKey) => {
  writing.value = { what: 'session', plan: null, date }
}
export const addRace = (date?: DateKey) => {
  writing.value = { what: 'race', plan: null, date }
}
/** A session that stands for a race is changed as that race. */
export const editPlan = (plan: TrainSet) => {
  writing.value = { what: plan.details?.raceGoalId ? 'race' : 'session', plan }
}
