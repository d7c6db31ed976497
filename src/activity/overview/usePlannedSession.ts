import { computed } from 'vue'
import type { TrainResult, TrainSet } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { useRead } from '@/lib/api/read'
import { shiftDateKey } from '@/lib/time'
import { positiveNumberOrNull } from '@/lib/checks'
import { personalTrainSetIdOf } from '@/training/entries/plan-match'
import { singleRepeatBlock } from '@/training/workout/sport'

/** A run may stand for a session of so many days before or after. */
const MOST_DAYS_APART = 2

/** Fastest and slowest that the reps were meant to be; null where only a zone was named. */
function repPaceOf({ details }: TrainSet): [number, number] | null {
  const { mode, from, to } = singleRepeatBlock(details?.trainTask)?.work.intensityValue ?? {}
  const [fastest, slowest] = [positiveNumberOrNull(from), positiveNumberOrNull(to)]
  return mode === 'ABSOLUTE' && fastest && slowest ? [fastest, slowest] : null
}

/** The planned session that an activity carried out, as long as it has a workout. */
export function usePlannedSession(record: () => TrainResult) {
  const id = computed(() => personalTrainSetIdOf(record()))
  const { data, isLoading } = useRead(
    () => ['schedule', 'session-of', record().id, id.value],
    () => {
      const { date, userId } = record()
      const day = date.slice(0, 10)
      const dateFrom = shiftDateKey(day, -MOST_DAYS_APART)
      return scheduleApi.querySchedule({ dateFrom, dateTo: shiftDateKey(day, MOST_DAYS_APART), userId })
    },
    { when: () => id.value !== null },
  )
  const session = computed(() => {
    const found = data.value?.soloTrainSets.find((planned) => planned.id === id.value)
    return found?.details?.trainTask ? found : null
  })
  return {
    session,
    isLoading,
    /** Undefined until the plan is read */
    repPace: computed(() => (isLoading.value ? undefined : session.value && repPaceOf(session.value))),
  }
}
