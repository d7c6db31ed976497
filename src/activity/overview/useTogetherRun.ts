/*
 * Finds, for one run, the teammates who ran along and those who did the same planned session. The
 * viewer's relation to the runner decides which teams are asked; their schedules for the day give
 * the group run, and a wider search for the linked plan leads to the records matched with it. All
 * reads hang on the list of teams, which stays empty until the page is idle. The loading state,
 * the first error and the retry cover all of these reads together.
 */
import { computed, ref } from 'vue'
import type { TrainResult } from '@/lib/api/records'
import { teamPlansKey, teamScheduleApi } from '@/lib/api/team-schedule'
import { teamTrainingApi, teamTrainingKey } from '@/lib/api/team-training'
import { useRead, useReads } from '@/lib/requests/read'
import { measureCompute } from '@/lib/telemetry'
import { whenIdle } from '@/lib/when-idle'
import { teamTrainSetIdOf } from '@/training/entries/plan-match'
import { useSubject } from '@/training/reading'
import { useOwnTeams } from '@/training/teams/own-teams'
import { detectGroupRuns, groupRunWith, sessionParticipantsOf } from '@/training/together/group-runs'
import { sessionSearchRange } from './usePlannedSession'

/** Teammates who ran along, and those who did the same session, on that day or another */
export function useTogetherRun(record: () => TrainResult) {
  /** False until the page is idle, so that the run itself loads first */
  const mayLoad = ref(false)
  whenIdle(() => {
    mayLoad.value = true
  })
  const { otherRunner } = useSubject()
  const own = useOwnTeams()
  /** For the viewer's own run, all their teams; for a teammate's, the team that gives access; otherwise none */
  const teamIds = computed(() => {
    // Without teams, the reads per team below have nothing to request.
    if (!mayLoad.value) return []
    if (otherRunner.value) return otherRunner.value.teamId ? [otherRunner.value.teamId] : []
    return own.data.value?.map(({ id }) => id) ?? []
  })
  const day = computed(() => record().date.slice(0, 10))
  // One read for each team, in the order of `teamIds`; `along` relies on that order to name the
  // team by index.
  const ofDay = useReads(() =>
    teamIds.value.map((teamId) => ({
      key: teamTrainingKey(teamId, day.value, day.value),
      load: () => teamTrainingApi.getTeamSchedule(teamId, { dateFrom: day.value, dateTo: day.value }),
    })),
  )

  // ---- The session ----

  const planId = computed(() => teamTrainSetIdOf(record()))
  const planned = useReads(() => {
    if (planId.value === null) return []
    // The session may lie up to two days from the run: for a run on the 10th, plans from the 8th
    // to the 12th are read.
    const range = sessionSearchRange(day.value)
    return teamIds.value.map((teamId) => ({
      key: teamPlansKey(teamId, 'planned', range),
      load: () => teamScheduleApi.getTeamTrainSets(teamId, range),
    }))
  })
  const plans = computed(() => planned.value.flatMap(({ data }) => data?.teamTrainSets ?? []))
  const plan = computed(() => plans.value.find(({ id }) => id === planId.value))
  // While no plan is found, the key falls back to team 0 and `when` holds the request back. The
  // assertions in `load` rely on that condition.
  const matched = useRead(
    () => teamPlansKey(plan.value?.teamId ?? 0, 'matched-records', planId.value),
    () => teamScheduleApi.getTeamPlanMatchedRecords(plan.value!.teamId!, plan.value!.id),
    { when: () => plan.value !== undefined },
  )

  // ---- The people ----

  const along = computed(() => {
    // The first team with a group that contains this run wins; later teams aren't examined.
    for (const [index, { data }] of ofDay.value.entries()) {
      const results = data?.trainResults ?? []
      // The day's own plans aren't enough: a session planned for the 9th but run on the 10th is
      // only in `plans`. A plan of the day itself can occur in both lists.
      const runs = measureCompute('together_run_match', results.length, () =>
        detectGroupRuns(results, [...(data?.teamTrainSets ?? []), ...plans.value]),
      )
      const run = groupRunWith(runs, record().id)
      if (run) return { teamId: teamIds.value[index]!, run }
    }
    return null
  })
  // Stays null until both the plan and its matched records are there, so members never appear
  // without their session.
  const mates = computed(() =>
    plan.value && matched.data.value
      ? { teamId: plan.value.teamId!, plan: plan.value, members: sessionParticipantsOf(matched.data.value) }
      : null,
  )

  const reads = computed(() => [...ofDay.value, ...planned.value])
  return {
    along,
    mates,
    hasNoTeam: computed(() => !otherRunner.value && own.data.value?.length === 0),
    isLoading: computed(
      () =>
        !mayLoad.value ||
        own.isLoading.value ||
        matched.isLoading.value ||
        reads.value.some(({ isLoading }) => isLoading),
    ),
    error: computed(
      () => own.error.value ?? matched.error.value ?? reads.value.find(({ error }) => error)?.error ?? null,
    ),
    retry() {
      // `own` and `matched` hold their error in a ref, while the entries of `reads` are plain
      // values, hence the two filters. Only what failed is requested again.
      const failed = [own, matched].filter(({ error }) => error.value)
      for (const { refetch } of [...failed, ...reads.value.filter(({ error }) => error)]) void refetch()
    },
  }
}
