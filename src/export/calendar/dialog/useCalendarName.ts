import { refDebounced } from '@vueuse/core'
import { computed, ref, toValue, type MaybeRefOrGetter } from 'vue'
import { trainingCalendarExportApi } from '@/lib/api/calendar-exports'
import { useRead } from '@/lib/requests/read'
import type { DayRange } from '../content/words'
import type { DayChoiceKey } from './days'

const LONGEST = 40

/** The calendar's name: what the runner types, until then its month or the service's suggestion */
export function useCalendarName(days: MaybeRefOrGetter<DayRange | null>, choice: () => DayChoiceKey) {
  const { data: suggestion, error } = useRead(
    () => ['calendar-name', toValue(days)?.dateFrom, toValue(days)?.dateTo],
    () => trainingCalendarExportApi.suggestName(toValue(days)!.dateFrom, toValue(days)!.dateTo),
    { when: () => toValue(days) !== null },
  )
  const monthName = () =>
    choice() === 'month' ? `${Number(toValue(days)!.dateFrom.slice(5, 7))}月训练` : null
  const suggested = () => monthName() ?? suggestion.value?.withNickname ?? ''

  const typed = ref<string | null>(null)
  const name = computed({
    get: () => typed.value ?? suggested(),
    set: (text) => (typed.value = text),
  })
  const isAwaited = () => monthName() === null && !suggestion.value && !error.value
  const settled = refDebounced(typed, 250)
  /** The name on the page, which doesn't change with every letter; null until there is a first one */
  const title = computed<string | null>((before = null) =>
    settled.value === null && isAwaited() ? before : (settled.value ?? suggested()).trim(),
  )
  const problem = computed(() =>
    Array.from(name.value.trim()).length > LONGEST ? `名称最多 ${LONGEST} 字` : '',
  )
  /** If the runner kept the suggested name, a public link gets it without their nickname. */
  const publicName = () => {
    const { withNickname, withoutNickname = '' } = suggestion.value ?? {}
    const own = name.value.trim()
    return own === withNickname ? withoutNickname : own
  }
  return { typed, name, title, problem, publicName }
}
