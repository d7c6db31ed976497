import { shallowRef, watch } from 'vue'
import { measureCompute } from '@/lib/telemetry'
import { groupRunsByAndBy, type GroupRun } from '@/training/together/group-runs'
import { useTeam } from '../useTeam'
import type { TeamResults } from './useTeamResults'

/**
 * Who of the team has run together; undefined until it is known. All ways are compared, which takes longer than anybody
 * waits for a press: between two sittings the page goes on.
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
      const sittings = groupRunsByAndBy(done, plans)
      const found: GroupRun[] = []
      const findMore = () => measureCompute('together_run_match', done.length, () => sittings.next())
      for (let next = findMore(); !next.done; next = findMore()) {
        found.push(...next.value)
        await new Promise((goOn) => setTimeout(goOn))
        if (isOutdated) return
      }
      runs.value = found
    },
    { immediate: true },
  )
  return runs
}
