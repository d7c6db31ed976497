/*
 * Turns a draft into the choices on its card, the body that is sent and the question asked before.
 * Both `body` and `question` look at day changes first, since such a draft sends nothing but
 * dates. Otherwise the adjustment counts, and a single-day draft also says whether it replaces
 * what is there.
 */
import { computed, reactive, ref } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { ConfirmRequest } from '@/lib/confirm'
import type { DateKey } from '@/lib/time'
import { adjustmentFault, proposedAdjustment, sessionOverrides } from './adjustments'
import { SCOPE_TEXTS } from './day-changes'
import { spanOf } from './draft-weeks'
import type { PlanDraft } from './plan-draft'

function effectOf({ dates, single, isTranscribed }: PlanDraft, replaces: boolean): string {
  const span = spanOf(dates)
  if (single) {
    const effect = replaces
      ? '将替换掉这天里还没练的课（含其他 AI 课及自排课）；已经练过的不会动。'
      : '将加进课表，当天已排好的课不会被改动或删掉。'
    // Without dates the span is empty, and `trim` removes the space left at the front.
    return `${span} ${single.length > 1 ? `这 ${single.length} 节课` : '这节课'}${effect}`.trim()
  }
  return isTranscribed
    ? '确认后，这几节课会加进课表。同一天已经排好的课不会被改动或删掉，新的课排在它后面。'
    : `确认后，${span ? `${span} 的课` : '这份计划'}会排进课表，日历和记录页里都能看到。这几天里还没练的课会被这份计划换掉——包括其他版本生成的 AI 课程，你自己排的也一样；已经练过的不会动。`
}

/** What the runner can choose on the card before a draft is applied */
export function useChoices(draft: PlanDraft) {
  const { changes, adjustable, single } = draft
  const today = useToday()
  // Days before today can't be chosen; today itself still can.
  const coming = (changes?.days ?? []).filter(({ date }) => date >= today.value)
  const dates = ref<readonly DateKey[]>(coming.map(({ date }) => date))
  const replaces = ref(false)
  const adjustment = reactive(proposedAdjustment(adjustable))

  // Day changes need at least one date. A draft with nothing to adjust is ready at once.
  const isReady = computed(() =>
    changes ? dates.value.length > 0 : !adjustable || !adjustmentFault(adjustable, adjustment),
  )
  /** The choices as they are sent */
  function body() {
    if (changes) return { dates: [...dates.value].sort() }
    const overrides = sessionOverrides(adjustable, adjustment)
    if (single) return { ...overrides, replaceExisting: replaces.value }
    // Without overrides there is no body at all, rather than an empty object.
    return Object.keys(overrides).length ? overrides : undefined
  }
  function question(): ConfirmRequest {
    if (changes) {
      const { question: title, effect, apply } = SCOPE_TEXTS[changes.scope]
      return { title, description: effect(dates.value.length), confirmText: apply }
    }
    const description = effectOf(draft, replaces.value)
    return { title: '应用这份训练计划？', description, confirmText: '应用到课表' }
  }
  return { dates, replaces, adjustment, isReady, body, question }
}
