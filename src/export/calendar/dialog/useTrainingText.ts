import { computed, reactive, shallowRef } from 'vue'
import type { TrainingCalendar } from '../content/calendar'
import { trainingText, type TextOptions } from '../content/text'

/** The training as text. An edited text is only shown with the days, name and options for which it was edited. */
export function useTrainingText(calendar: () => TrainingCalendar | null, withPlans: () => boolean) {
  const options = reactive<TextOptions>({ withStretches: true, withPaces: true })
  const basis = computed(() => {
    const { dateFrom, dateTo, title } = calendar() ?? {}
    return JSON.stringify([dateFrom, dateTo, title, withPlans(), options])
  })
  const typed = shallowRef<{ asked: string; text: string } | null>(null)
  const isEdited = computed(() => typed.value?.asked === basis.value)
  const text = computed({
    get() {
      if (isEdited.value) return typed.value!.text
      const exported = calendar()
      return exported ? trainingText(exported, options) : ''
    },
    set: (words) => (typed.value = { asked: basis.value, text: words }),
  })
  return { text, isEdited, options, typed }
}
