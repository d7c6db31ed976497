import { computed, reactive, shallowRef } from 'vue'
import type { TrainingCalendar } from '../content/calendar'
import { trainingText, type TextOptions } from '../content/text'

/** The training in words. What the runner has made of them stays as long as the same is asked for. */
export function useTakenText(calendar: () => TrainingCalendar | null, withPlans: () => boolean) {
  const options = reactive<TextOptions>({ withStretches: true, withPaces: true })
  const asked = computed(() => {
    const { dateFrom, dateTo, title } = calendar() ?? {}
    return JSON.stringify([dateFrom, dateTo, title, withPlans(), options])
  })
  const typed = shallowRef<{ asked: string; text: string } | null>(null)
  const text = computed({
    get() {
      if (typed.value?.asked === asked.value) return typed.value.text
      const taken = calendar()
      return taken ? trainingText(taken, options) : ''
    },
    set: (words) => (typed.value = { asked: asked.value, text: words }),
  })
  return { text, options, typed }
}
