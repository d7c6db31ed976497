import { refDebounced } from '@vueuse/core'
import { computed, ref, toValue, type MaybeRefOrGetter } from 'vue'
import { trainingCalendarExportApi } from '@/lib/api/calendar-exports'
import { useRead } from '@/lib/requests/read'
import type { DayRange } from '../content/words'
import type { DayChoiceKey } from './days'

const LONGEST = 40

/** What the calendar is called: as the runner types it, until then as its month or as the service suggests. */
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
  /** As the page has it: not letter by letter, and null until there is a first name */
  const title = computed<string | null>((before = null) =>
    settled.value === null && isAwaited() ? before : (settled.value ?? suggested()).trim(),
  )
  const problem = computed(() =>
    Array.from(name.value.trim()).length > LONGEST ? `名称最多 ${LONGEST} 字` : '',
  )
  /** Outside, nobody has to know who it is. */
  const publicName = () => {
    const { withNickname, withoutNickname = '' } = suggestion.value ?? {}
    const own = name.value.trim()
    return own === withNickname ? withoutNickname : own
  }
  return { typed, name, title, problem, publicName }
}
