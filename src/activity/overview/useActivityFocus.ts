import { inject, provide, ref, shallowRef, type InjectionKey, type Ref } from 'vue'
import type { SampleSpan } from '@/training/track'

/** What the viewer points at or selects in one part of the overview, so that the other parts highlight it, too */
export interface ActivityFocus {
  /** The sample under the chart's cursor */
  cursor: Ref<number | null>
  /** The samples of the selected rep, kilometre or group of kilometres */
  selectedSpan: Ref<SampleSpan | null>
}

const focusKey: InjectionKey<ActivityFocus> = Symbol('activity-focus')

export function provideActivityFocus(): ActivityFocus {
  const focus = { cursor: ref(null), selectedSpan: shallowRef(null) }
  provide(focusKey, focus)
  return focus
}

export const useActivityFocus = () => inject(focusKey)!
