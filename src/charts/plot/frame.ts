import type { InjectionKey, Ref } from 'vue'

/** What all lanes of a frame share: their width, and the horizontal position of a value */
export const PLOT_FRAME: InjectionKey<{
  width: Readonly<Ref<number>>
  x: Readonly<Ref<(value: number) => number>>
}> = Symbol('frame')
