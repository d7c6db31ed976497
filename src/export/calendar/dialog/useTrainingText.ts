import { computed, reactive, shallowRef } from 'vue'
import type { TrainingCalendar } from '../content/calendar'
import { trainingText, type TextOptions } from '../content/text'

/** The training as text. The runner's edits stay until other days, another name or other options are chosen. */
export function useTrainingText(calendar: () => TrainingCalendar | null, withPlans: () => boolean) {
  const options = reactive<TextOptions>({ withStretches: true, withPaces: true })
  const basis = computed(() => {
    const { dateFrom, dateTo, title } = calendar() ?? {}
    return JSON.stringify([dateFrom, dateTo, title, withPlans(), options])
  })
  const typed = shallowRef<{ asked: string; text: string } | null>(null)
  const text = computed({
    get() {
      if (typed.value?.asked === basis.value) return typed.value.text
      const exported = calendar()
      return exported ? trainingText(exported, options) : ''
    },
    set: (words) => (typed.value = { asked: basis.value, text: words }),
  })
  return { text, options, typed }
}
