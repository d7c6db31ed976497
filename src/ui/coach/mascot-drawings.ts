import { defineAsyncComponent, type Component } from 'vue'
import type { PetAccessory } from './accessory'

/** The animated drawings are large, so they are loaded on demand, all of them together. */
const lazily = (name: keyof typeof import('./drawings')) =>
  defineAsyncComponent<Component>(() => import('./drawings').then((drawings) => drawings[name]))

export const mascotDrawings: Record<PetAccessory, Component> = {
  stopwatch: lazily('CoachStopwatchPipo'),
  baton: lazily('CoachBatonPipo'),
  whistle: lazily('CoachWhistlePipo'),
  cap: lazily('CoachCapPipo'),
  tasuki: lazily('CoachTasukiPipo'),
}
