import { inject, provide, ref, shallowRef, type InjectionKey, type Ref } from 'vue'
import type { SampleSpan } from '@/training/track'

/** What is highlighted on the map, the chart and the bars of an activity at the same time */
export interface ActivityFocus {
  /** The sample under the chart's cursor */
  cursor: Ref<number | null>
  /** The rep or kilometre that the runner chose */
  selectedSpan: Ref<SampleSpan | null>
}

const focusKey: InjectionKey<ActivityFocus> = Symbol('activity-focus')

export function provideActivityFocus(): ActivityFocus {
  const focus = { cursor: ref(null), selectedSpan: shallowRef(null) }
  provide(focusKey, focus)
  return focus
}

export const useActivityFocus = () => inject(focusKey)!
