import { computed, ref } from 'vue'
import { useToday } from '@/lib/account/clock'
import { teamPlansKey, teamScheduleApi } from '@/lib/api/team-schedule'
import { trainingGroupApi } from '@/lib/api/training-groups'
import { teamKey } from '@/lib/api/team'
import { useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { useStored } from '@/lib/storage'
import { mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import { monthGrid, monthOf, shiftMonth } from '@/training/plan/plan-pickers'
import { useTeam } from '../useTeam'
import { isAfternoon, seenThrough, weekPlan } from './week-plans'

/** Somebody joins or comes home while the week stands open. */
const NEWS_MS = 15_000
const THURSDAY = 3

export type Lens = 'mine' | 'team' | number

/** A team's week or month: which one is on show, and whose */
export function useTeamWeek() {
  const { teamId, leads, members, membersError, refetchMembers } = useTeam()
  const today = useToday()
  const thisMonday = computed(() => mondayOf(today.value))

  const span = useStored<'week' | 'month'>('klvr.team.calendarSpan', (stored) =>
    stored === 'month' ? 'month' : 'week',
  )
  /** Weeks and months from now */
  const away = ref({ week: 0, month: 0 })
  const monday = computed(() => shiftDateKey(thisMonday.value, away.value.week * WEEK_LENGTH))
  const month = computed(() =>
    shiftMonth(monthOf(shiftDateKey(thisMonday.value, THURSDAY)), away.value.month),
  )
  const days = computed(() => {
    if (span.value === 'month')
      return monthGrid(month.value)
        .flat()
        .map(({ date }) => date)
    return Array.from({ length: WEEK_LENGTH }, (_, weekday) => shiftDateKey(monday.value, weekday))
  })
  const range = computed(() => ({ dateFrom: days.value[0]!, dateTo: days.value.at(-1)! }))

  const { data, error, refetch } = useRead(
    () => teamPlansKey(teamId.value, range.value.dateFrom, range.value.dateTo),
    () => teamScheduleApi.getTeamCalendarPlans(teamId.value, range.value),
    { every: NEWS_MS },
  )

  const { data: grouping } = useRead(
    () => teamKey(teamId.value, 'training-groups'),
    () => trainingGroupApi.view(teamId.value),
  )
  const groups = computed(() => {
    const { groups: all = [], myGroupId } = grouping.value ?? {}
    return leads.value ? all : all.filter(({ id }) => id === myGroupId)
  })
  const lens = ref<Lens>('team')
  const seen = computed(() => {
    if (lens.value === 'team') return null
    if (lens.value === 'mine') return new Set([runnerId.value!])
    const group = groups.value.find(({ id }) => id === lens.value)
    return group ? new Set(group.userIds) : null
  })

  const plans = computed(() => {
    if (!data.value || !members.value) return undefined
    return data.value.teamTrainSets
      .flatMap((whole) => {
        const plan = seenThrough(whole, seen.value, runnerId.value)
        return plan ? weekPlan(plan, members.value!, today.value, runnerId.value, whole) : []
      })
      .sort(
        (one, other) =>
          one.plan.date.localeCompare(other.plan.date) ||
          Number(isAfternoon(one.plan)) - Number(isAfternoon(other.plan)) ||
          one.plan.id - other.plan.id,
      )
  })

  return {
    today,
    span,
    monday,
    month,
    days,
    isNow: computed(() => away.value[span.value] === 0),
    /** 0 goes back to now */
    turn(by: -1 | 0 | 1) {
      away.value = { ...away.value, [span.value]: by && away.value[span.value] + by }
    },
    showWeekOf(day: DateKey) {
      const weeks = (Date.parse(mondayOf(day)) - Date.parse(thisMonday.value)) / (WEEK_LENGTH * 86_400_000)
      away.value = { ...away.value, week: Math.round(weeks) }
      span.value = 'week'
    },
    groups,
    lens,
    /** Undefined until they are here */
    plans,
    error: computed(() => error.value ?? membersError.value),
    refetch() {
      if (membersError.value) refetchMembers()
      void refetch()
    },
  }
}
export type TeamWeek = ReturnType<typeof useTeamWeek>
