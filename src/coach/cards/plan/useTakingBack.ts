import { computed, shallowRef } from 'vue'
import { useToday } from '@/lib/account/clock'
import { businessCodeOf, RefusedError, unwrapEnvelope } from '@/lib/api/envelope'
import { useWrite } from '@/lib/api/write'
import type { TrainSet } from '@/lib/api/records'
import { scheduleApi } from '@/lib/api/schedule'
import { isRecord, positiveNumberOrNull } from '@/lib/checks'
import { isSame } from '@/lib/form'
import { keep, readKept } from '@/lib/kept'
import { runnerId } from '@/lib/session'
import { isDateKey, type DateKey } from '@/lib/time'
import { personalTrainSetIdOf } from '@/training/entries/plan-match'
import { trainingChanged, useTraining } from '@/training/reading'

/** What an applied session left on its day, and what it took from there */
interface Applied {
  date: DateKey
  created: readonly number[]
  replaced: readonly TrainSet[]
  isTakenBack?: boolean
}

const isApplied = (kept: unknown): kept is Applied =>
  isRecord(kept) && isDateKey(kept.date) && Array.isArray(kept.created) && Array.isArray(kept.replaced)

const KEPT_DAYS = 30

async function readDay(date: DateKey): Promise<TrainSet[]> {
  const range = { dateFrom: date, dateTo: date, userId: runnerId.value! }
  return unwrapEnvelope(await scheduleApi.querySchedule(range)).data.soloTrainSets
}

/** What the day holds that nobody has trained yet: an applied session may take its place. */
export const openSessionsOn = async (date: DateKey): Promise<TrainSet[]> =>
  (await readDay(date)).filter(({ correspondingTrainResultId }) => !correspondingTrainResultId)

/** First what was replaced comes back, so that a try that breaks off loses nothing and the next one goes on from there. */
async function takeBack({ date, created, replaced }: Applied) {
  const day = await readDay(date)
  const there = day.filter(({ id }) => !created.includes(id))
  if (day.some((session) => session.correspondingTrainResultId && !there.includes(session)))
    throw new RefusedError('这节课已经练了，撤销不了')
  for (const { id, details } of replaced) {
    if (there.some((session) => session.id === id || isSame(session.details, details))) continue
    unwrapEnvelope(await scheduleApi.createTrainSet({ date, details }, runnerId.value))
  }
  for (const id of created) {
    try {
      unwrapEnvelope(await scheduleApi.deleteTrainSet(id, runnerId.value))
    } catch (failure) {
      if (businessCodeOf(failure) !== 'trainset-not-found') throw failure
    }
  }
  return { code: 200, data: null }
}

/** A single session goes out of the calendar again, as long as nobody has trained it. This device knows the way back. */
export function useTakingBack(planId: number | string) {
  const name = `applied-session-${planId}`
  const kept = readKept(name)
  const applied = shallowRef(isApplied(kept) ? kept : undefined)
  function remember(value: Applied) {
    applied.value = value
    keep(name, value, undefined, KEPT_DAYS)
  }

  const today = useToday()
  const { training } = useTraining(() => {
    const { date, isTakenBack } = applied.value ?? {}
    return date && !isTakenBack ? { dateFrom: date, dateTo: date } : null
  })
  const canTakeBack = computed(() => {
    if (!applied.value || !training.value || applied.value.date < today.value) return false
    const { created } = applied.value
    const { soloTrainSets, trainResults } = training.value
    const trained = trainResults.map(({ trainResult }) => personalTrainSetIdOf(trainResult))
    return soloTrainSets.some(({ id }) => created.includes(id)) && !created.some((id) => trained.includes(id))
  })

  const { write, isSending } = useWrite(takeBack, {
    failed: '撤销失败，请重试',
    onFailed: () => trainingChanged(),
  })
  return {
    canTakeBack,
    isTakenBack: computed(() => applied.value?.isTakenBack === true),
    isTakingBack: isSending,
    async takeBack() {
      const { value } = applied
      if (!value || !(await write(value))) return
      remember({ ...value, isTakenBack: true })
      await trainingChanged({ days: [value.date] })
    },
    /** Once it stands in the calendar */
    remember(date: DateKey, createdTrainSets: unknown, replaced: readonly TrainSet[]) {
      const created = (Array.isArray(createdTrainSets) ? createdTrainSets : [])
        .filter(isRecord)
        .flatMap(({ id }) => positiveNumberOrNull(id) ?? [])
      if (created.length) remember({ date, created, replaced })
    },
  }
}
