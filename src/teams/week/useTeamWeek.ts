import { computed, ref, watch, type Ref } from 'vue'
import { useToday } from '@/lib/account/clock'
import { teamPlansKey, teamScheduleApi } from '@/lib/api/team-schedule'
import { trainingGroupApi } from '@/lib/api/training-groups'
import { teamKey } from '@/lib/api/team'
import { useRead } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { daysBetween, mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import { monthGrid, monthOf, shiftMonth } from '@/training/plan/plan-pickers'
import { useTeam } from '../useTeam'
import type { TrainingView } from './look'
import { useShownTeamSessions, type MemberLens } from './useShownTeamSessions'

/** Members may join or finish a session while it is shown. */
export const TEAM_POLL_MS = 15_000
const THURSDAY = 3

const countOfMonth = (month: string) => Number(month.slice(0, 4)) * 12 + Number(month.slice(5))

/** The sessions to show: the viewer's, everybody's, those of chosen members, or a training group's by its id */
type LensKey = 'mine' | 'team' | 'custom' | number

/** A team's week or month: which one is shown, and whose sessions */
export function useTeamWeek(look: Ref<TrainingView>) {
  const { teamId, leads, membersError, refetchMembers } = useTeam()
  const today = useToday()
  const thisMonday = computed(() => mondayOf(today.value))
  const span = computed(() => (look.value === 'month' ? 'month' : 'week'))

  /** How far the shown week is from the current one; negative in the past */
  const weeksAway = ref(0)
  const monday = computed(() => shiftDateKey(thisMonday.value, weeksAway.value * WEEK_LENGTH))
  /** The month follows the week, so that a switch to the month view shows the same days. */
  const monthOfWeek = computed(() => monthOf(shiftDateKey(monday.value, THURSDAY)))
  /** How far the month view was turned from there */
  const monthsTurned = ref(0)
  const month = computed(() => shiftMonth(monthOfWeek.value, monthsTurned.value))
  const monthsAway = computed(() => countOfMonth(month.value) - countOfMonth(monthOf(today.value)))
  function showWeek(week: number) {
    weeksAway.value = week
    monthsTurned.value = 0
  }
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
    { every: TEAM_POLL_MS },
  )

  // ---- Whose ----

  const grouping = useRead(
    () => teamKey(teamId.value, 'training-groups'),
    () => trainingGroupApi.view(teamId.value),
  )
  const groups = computed(() => {
    const { groups: all = [], myGroupId } = grouping.data.value ?? {}
    return leads.value ? all : all.filter(({ id }) => id === myGroupId)
  })
  const lens = ref<LensKey>('team')
  const chosen = ref<readonly number[]>([])
  /** The chosen group may have been deleted, or the viewer may no longer see it. */
  watch([leads, groups], () => {
    const isThere = groups.value.some(({ id }) => id === lens.value)
    const isFree = lens.value === 'mine' || (lens.value === 'custom' && leads.value)
    if (!isThere && !isFree) lens.value = 'team'
  })
  const seen = computed((): MemberLens | null => {
    if (lens.value === 'team') return null
    if (lens.value === 'mine') return { userIds: new Set([runnerId.value!]), isOwn: true }
    const group = groups.value.find(({ id }) => id === lens.value)
    return { userIds: new Set(group?.userIds ?? chosen.value), isOwn: false }
  })

  return {
    today,
    span,
    monday,
    month,
    days,
    /** 0 for the current week or month, negative for past ones */
    away: computed(() => (span.value === 'week' ? weeksAway.value : monthsAway.value)),
    /** 0 returns to the current week or month */
    turn(by: -1 | 0 | 1) {
      if (span.value === 'week') showWeek(by && weeksAway.value + by)
      else monthsTurned.value += by || -monthsAway.value
    },
    showWeekOf(day: DateKey) {
      showWeek(Math.round(daysBetween(thisMonday.value, mondayOf(day)) / WEEK_LENGTH))
      look.value = 'week'
    },
    groups,
    grouping,
    lens,
    chosen,
    /** Undefined until loaded */
    plans: useShownTeamSessions(
      () => data.value?.teamTrainSets,
      () => seen.value,
    ),
    error: computed(() => error.value ?? membersError.value),
    refetch() {
      if (membersError.value) refetchMembers()
      void refetch()
    },
  }
}
export type TeamWeek = ReturnType<typeof useTeamWeek>
