import { shallowRef } from 'vue'
import type { TrainResultItem } from './api/records'

/** How a room opens another view: it asks here, and the root view answers. */

/** The views, and what each can be asked to show first. */
export interface ViewRequests {
  home: { focus: 'today' }
  training:
    | { focus: 'today' | 'calendar' | 'training' | 'statistics' | 'load' | 'quality' | 'upcoming' }
    | { day: string }
}
export type ViewKey = keyof ViewRequests

type Request = { [View in ViewKey]: { view: View; request?: ViewRequests[View] } }[ViewKey]

/** A new object each time, so that asking for the same again is a request too. */
export const requestedView = shallowRef<Request | null>(null)
export function openView<View extends ViewKey>(view: View, request?: ViewRequests[View]) {
  requestedView.value = { view, request } as Request
}

export interface ActivityRequest {
  activityId: number
  /** What the list knew of it; the page begins with that. */
  known?: TrainResultItem
  /** The runner was asked how it felt: that place comes into view. */
  asksFeeling?: boolean
}
export const requestedActivity = shallowRef<ActivityRequest | null>(null)
export function openActivity(
  activityId: number,
  known?: TrainResultItem,
  { asksFeeling }: Pick<ActivityRequest, 'asksFeeling'> = {},
) {
  requestedActivity.value = { activityId, known, asksFeeling }
}
