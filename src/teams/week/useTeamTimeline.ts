import { computed, ref, shallowRef, watch } from 'vue'
import { useToday } from '@/lib/account/clock'
import type { TrainSet } from '@/lib/api/records'
import { teamPlansKey, teamScheduleApi } from '@/lib/api/team-schedule'
import { useRead } from '@/lib/requests/read'
import { mondayOf, shiftDateKey, WEEK_LENGTH, type DateKey } from '@/lib/time'
import { useTeam } from '../useTeam'
import { TEAM_POLL_MS } from './useTeamWeek'
import { useShownTeamSessions } from './useShownTeamSessions'
import type { ShownTeamSession } from './shown-team-sessions'

/** How many weeks are loaded at a time; the current one counts as past. */
export const WEEKS_PER_LOAD = { past: 4, future: 2 }
export type TimelineSide = keyof typeof WEEKS_PER_LOAD

/** A team's sessions by week, as far back and ahead as the viewer wants to see them */
export function useTeamTimeline() {
  const { teamId, membersError, refetchMembers } = useTeam()
  const today = useToday()
  const thisMonday = computed(() => mondayOf(today.value))

  const wanted = ref({ ...WEEKS_PER_LOAD })
  const days = computed(() => ({
    dateFrom: shiftDateKey(thisMonday.value, (1 - wanted.value.past) * WEEK_LENGTH),
    dateTo: shiftDateKey(thisMonday.value, (wanted.value.future + 1) * WEEK_LENGTH - 1),
  }))
  const { data, error, refetch } = useRead(
    () => teamPlansKey(teamId.value, days.value.dateFrom, days.value.dateTo),
    () => teamScheduleApi.getTeamCalendarPlans(teamId.value, days.value),
    { every: TEAM_POLL_MS },
  )

  /** The loaded weeks stay while more are loading, and also if that fails. */
  const known = shallowRef<{ weeks: typeof WEEKS_PER_LOAD; sessions: readonly TrainSet[] }>()
  const failed = shallowRef<unknown>(null)
  watch(
    [data, error],
    ([answer, failure]) => {
      if (answer) known.value = { weeks: wanted.value, sessions: answer.teamTrainSets }
      else if (failure && known.value) {
        failed.value = failure
        wanted.value = known.value.weeks
      }
    },
    { immediate: true },
  )
  const isExtending = computed(() => known.value !== undefined && known.value.weeks !== wanted.value)
  function extend(side: TimelineSide) {
    failed.value = null
    wanted.value = { ...wanted.value, [side]: wanted.value[side] + WEEKS_PER_LOAD[side] }
  }

  const plans = useShownTeamSessions(() => known.value?.sessions)
  /** The latest week comes first; within a week, the earliest day does. */
  const weeks = computed(() => {
    const byMonday = new Map<DateKey, ShownTeamSession[]>()
    for (const plan of plans.value ?? []) {
      const monday = mondayOf(plan.plan.date)
      byMonday.set(monday, [...(byMonday.get(monday) ?? []), plan])
    }
    return [...byMonday]
      .map(([monday, own]) => ({ monday, plans: own }))
      .sort((one, other) => other.monday.localeCompare(one.monday))
  })

  return {
    /** Undefined until loaded */
    plans,
    thisWeek: computed(() => weeks.value.find(({ monday }) => monday === thisMonday.value)),
    otherWeeks: computed(() => weeks.value.filter(({ monday }) => monday !== thisMonday.value)),
    /** How many weeks the list covers */
    reach: computed(() => known.value?.weeks ?? WEEKS_PER_LOAD),
    isExtending,
    extend,
    error: computed(() => failed.value ?? error.value ?? membersError.value),
    refetch() {
      failed.value = null
      if (membersError.value) refetchMembers()
      void refetch()
    },
  }
}
