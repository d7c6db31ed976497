import { shallowRef } from 'vue'

/** How a room opens another view: it asks here, and the root view answers. */

/** What the training page shows first. */
export type TrainingFocus = 'training' | 'statistics' | 'load' | 'quality' | 'upcoming'

export type ViewRequest =
  | { view: 'activity'; activityId: number }
  | { view: 'training'; focus: TrainingFocus }

/** A new object each time, so that asking for the same again is a request too. */
export const viewRequest = shallowRef<ViewRequest | null>(null)

export const openActivity = (activityId: number) => {
  viewRequest.value = { view: 'activity', activityId }
}

export const openTraining = (focus: TrainingFocus = 'training') => {
  viewRequest.value = { view: 'training', focus }
}
