import { computed, shallowRef, type Ref } from 'vue'
import type { TurnOptions } from './request'

/** Goes with the next question of its conversation, and is gone with it. */
export interface Carried {
  chatId: number
  /** Only one of a kind goes along. */
  kind: 'source' | 'chapter'
  /** 关于：, and what it is called */
  before: string
  label: string
  dropLabel: string
  options: TurnOptions
}

export function useCarried(chatId: Ref<number | null>) {
  const all = shallowRef<readonly Carried[]>([])
  const carried = computed(() => all.value.filter((one) => one.chatId === chatId.value))
  const drop = (...those: readonly Carried[]) => {
    all.value = all.value.filter((one) => !those.includes(one))
  }
  function carry(next: Carried) {
    all.value = [...all.value.filter(({ kind }) => kind !== next.kind), next]
  }
  return { carried, carry, drop }
}
