import { shallowRef, watch } from 'vue'
import { measureCompute } from '@/lib/telemetry'
import { groupRunsInSteps, type GroupRun } from '@/training/together/group-runs'
import { useTeam } from '../useTeam'
import type { TeamResults } from './useTeamResults'

/**
 * Which members have trained together; undefined until it is known. Comparing all runs at once would block the page, so
 * `groupRunsInSteps` does it in steps, and the browser can do other work between two of them.
 */
export function useGroupRuns({ results, sessions }: Pick<TeamResults, 'results' | 'sessions'>) {
  const { teamId } = useTeam()
  const runs = shallowRef<readonly GroupRun[]>()
  watch(
    [teamId, results, sessions] as const,
    async ([id, done, plans], [idBefore], onCleanup) => {
      if (!done || id !== idBefore) runs.value = undefined
      if (!done) return
      let isOutdated = false
      onCleanup(() => (isOutdated = true))
      const sittings = groupRunsInSteps(done, plans)
      const found: GroupRun[] = []
      const findMore = () => measureCompute('together_run_match', done.length, () => sittings.next())
      for (let next = findMore(); !next.done; next = findMore()) {
        found.push(...next.value)
        await new Promise((resolve) => setTimeout(resolve))
        if (isOutdated) return
      }
      runs.value = found
    },
    { immediate: true },
  )
  return runs
}
