/*
 * Holds the state behind the list of segments: the chosen team, scope and terrain, and the
 * runner's position. Team and scope decide what is requested; the answer is then narrowed to the
 * runner's own segments if wanted, sorted by distance and filtered by terrain. The chips are
 * counted before the terrain filter, so they don't change with the chosen terrain.
 */
import { computed, ref, watch } from 'vue'
import { SEGMENTS_KEY, trainingSegmentApi } from '@/lib/api/segments'
import { useRead } from '@/lib/requests/read'
import { useOwnTeams } from '@/training/teams/own-teams'
import { requestedTeam } from '../open'
import { useRunnerLocation } from './position'
import { listSegments, NEARBY_KM, type SegmentListScope } from './segment-list'
import { filterByTerrain, terrainChips, type Terrain } from './terrain'

/** Decides which segments are listed: those of a team, those near the runner, those they have run, or all. */
export function useListedSegments(givenTeam: () => number | null) {
  const { data: teams, error: teamsError } = useOwnTeams({ when: () => givenTeam() === null })
  const chosenTeam = ref<number | null>(null)
  // A given team wins over a chosen one, and that over the runner's first team.
  const teamId = computed(() => givenTeam() ?? chosenTeam.value ?? teams.value?.[0]?.id ?? null)
  // A failed read of the teams counts as known too; otherwise the list would wait for a team
  // forever.
  const isTeamKnown = computed(() => givenTeam() !== null || Boolean(teams.value ?? teamsError.value))

  const chosenScope = ref<SegmentListScope | null>(null)
  // Without a team, 'team' reads as 'all', but the choice itself is kept, so the team's list
  // appears once a team is known.
  const scope = computed<SegmentListScope>({
    get: () => {
      const wanted = chosenScope.value ?? 'team'
      return wanted === 'team' && teamId.value === null ? 'all' : wanted
    },
    set: (wanted) => {
      chosenScope.value = wanted
      // The other lists don't need the position.
      problem.value = ''
      if (wanted === 'nearby' && !position.value) void locate()
    },
  })
  const { position, isLocating, problem, locate } = useRunnerLocation()
  function chooseTeam(id: number) {
    chosenTeam.value = id
    chosenScope.value = 'team'
  }
  watch(
    requestedTeam,
    (id) => {
      // With a given team the request is left untouched. Otherwise it is cleared after use, so
      // that it applies once and the same team can be requested again.
      if (id === null || givenTeam() !== null) return
      chooseTeam(id)
      requestedTeam.value = null
    },
    { immediate: true },
  )

  const nearby = computed(() => {
    if (scope.value !== 'nearby' || !position.value) return null
    const [latitude, longitude] = position.value
    return { latitude, longitude, radiusKm: NEARBY_KM }
  })
  const listTeam = computed(() => (scope.value === 'team' ? teamId.value : null))
  // 'mine' and 'all' have the same key and arguments, because 'mine' is filtered out of the full
  // list below.
  const { data, error, refetch } = useRead(
    () => [SEGMENTS_KEY, listTeam.value, ...(nearby.value ? [nearby.value] : [])],
    () => trainingSegmentApi.list(listTeam.value, nearby.value),
    {
      // For segments near the runner, wait for the position: without it, all segments would be read.
      when: () =>
        isTeamKnown.value && scope.value !== 'routes' && !(scope.value === 'nearby' && isLocating.value),
    },
  )

  const listed = computed(() => {
    const segments = scope.value === 'mine' ? data.value?.filter((one) => one.personalBestMillis) : data.value
    // The position is passed in every scope, so once it is known the other lists are sorted by
    // distance as well.
    return segments && listSegments(segments, position.value)
  })
  const terrain = ref<Terrain>('all')
  // A terrain chosen in one list may have no segments, and thus no chip, in the next.
  watch([scope, teamId], () => {
    terrain.value = 'all'
  })

  return {
    teams,
    teamId,
    chooseTeam,
    scope,
    position,
    isLocating,
    problem,
    locate,
    terrain,
    chips: computed(() => terrainChips(listed.value ?? [], ({ segment }) => segment)),
    /** Undefined until loaded */
    segments: computed(
      () => listed.value && filterByTerrain(listed.value, terrain.value, ({ segment }) => segment),
    ),
    error,
    refetch: () => void refetch(),
  }
}
