/*
 * Reads the stored pace for each zone of the edited run, and writes the filled workout back
 * whenever the run or a read changes. Apart from that, it collects hand-picked paces: `note` adds
 * those now in the editor, and `of` returns the collected ones that the given tasks still contain.
 */
import { computed, watch } from 'vue'
import type { TrainTaskNode } from '@/lib/api/records'
import { teamPlansKey, teamScheduleApi, type TeamPaceDefault } from '@/lib/api/team-schedule'
import { isSame } from '@/lib/form'
import { useReads } from '@/lib/requests/read'
import type { EditedWorkout } from '../plan-edit/useEditedWorkout'
import { containsPace, pickedPaces, withTeamPaces, zonesIn } from './team-paces'

/** Fills the team's usual paces into a new session; a published one keeps its own. */
export function useTeamPaces(teamId: number, { run, editor }: EditedWorkout, isNew: boolean) {
  const zones = computed(() => (isNew && editor.value === 'run' ? zonesIn(run.value) : []))
  const reads = useReads(() =>
    zones.value.map((zone) => ({
      key: teamPlansKey(teamId, 'pace', zone),
      load: () => teamScheduleApi.getPaceDefault(teamId, zone),
    })),
  )
  // Results are paired with zones by index, so the reads have to keep the order of `zones`.
  const known = computed(
    () => new Map(reads.value.map(({ data }, index) => [zones.value[index], data] as const)),
  )
  watch(
    [run, known],
    () => {
      const filled = withTeamPaces(run.value, (zone) => {
        const { fast, slow } = known.value.get(zone) ?? {}
        return fast && slow ? { fast, slow } : null
      })
      // Assigning the run triggers this deep watcher again; the comparison ends the cycle once
      // filling changes nothing.
      if (isNew && !isSame(filled, run.value)) run.value = filled
    },
    { deep: true, immediate: true },
  )

  // Keyed by zone, so the pace noted last for a zone replaces an earlier one, even from another
  // group.
  const picked = new Map<string, TeamPaceDefault>()
  return {
    /** Remembers the picked paces, because the editor may get another group's workout. */
    note: () => pickedPaces(run.value).forEach((pace) => picked.set(pace.zone, pace)),
    of: (tasks: readonly (TrainTaskNode | null | undefined)[]) =>
      [...picked.values()].filter((pace) => tasks.some((task) => task && containsPace(task, pace))),
  }
}
