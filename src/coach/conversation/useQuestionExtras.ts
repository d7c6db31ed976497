import { computed, shallowRef, watch, type Ref } from 'vue'
import type { AiSkill } from '@/lib/api/coach'
import type { TurnOptions } from './request'

/** Sent along with the next question of its conversation, then removed */
export interface QuestionExtra {
  chatId: number
  /** There is at most one of each kind. */
  kind: 'source' | 'chapter'
  /** Shown before the label, for example 关于： */
  before: string
  label: string
  dropLabel: string
  options: TurnOptions
}

/** What goes with the next question besides its words and pictures */
export function useQuestionExtras(chatId: Ref<number | null>) {
  /** A task for the coach, sent with what the runner typed or by itself */
  const skill = shallowRef<AiSkill | null>(null)
  watch(chatId, (_now, before) => {
    if (before !== null) skill.value = null
  })

  const all = shallowRef<readonly QuestionExtra[]>([])
  const carried = computed(() => all.value.filter((one) => one.chatId === chatId.value))
  const drop = (...those: readonly QuestionExtra[]) => {
    all.value = all.value.filter((one) => !those.includes(one))
  }
  function carry(next: QuestionExtra) {
    all.value = [...all.value.filter(({ kind }) => kind !== next.kind), next]
  }
  const withCarried = (options: TurnOptions): TurnOptions =>
    Object.assign({}, ...carried.value.map((one) => one.options), options)
  return { skill, carried, carry, drop, withCarried }
}
