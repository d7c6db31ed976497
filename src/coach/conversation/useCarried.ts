import { computed, shallowRef, watch, type Ref } from 'vue'
import type { AiSkill } from '@/lib/api/coach'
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

/** All that goes with the next question, beside its words */
export function useCarried(chatId: Ref<number | null>) {
  /** What the coach is asked to do: with the words, or by itself */
  const skill = shallowRef<AiSkill | null>(null)
  watch(chatId, (_now, before) => {
    if (before !== null) skill.value = null
  })

  const all = shallowRef<readonly Carried[]>([])
  const carried = computed(() => all.value.filter((one) => one.chatId === chatId.value))
  const drop = (...those: readonly Carried[]) => {
    all.value = all.value.filter((one) => !those.includes(one))
  }
  function carry(next: Carried) {
    all.value = [...all.value.filter(({ kind }) => kind !== next.kind), next]
  }
  const withCarried = (options: TurnOptions): TurnOptions =>
    Object.assign({}, ...carried.value.map((one) => one.options), options)
  return { skill, carried, carry, drop, withCarried }
}
