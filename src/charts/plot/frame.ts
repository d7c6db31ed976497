import type { InjectionKey, Ref } from 'vue'

/** What all lanes of a frame share: how wide they are, and where along them a value lies */
export const FRAME: InjectionKey<{
  width: Readonly<Ref<number>>
  x: Readonly<Ref<(value: number) => number>>
}> = Symbol('frame')
