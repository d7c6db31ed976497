/*
 * Reads a team's training groups and offers five ways to change them, each with its own write. The
 * writes share one busy flag and one error text, so a screen can treat them as a single operation.
 * A successful answer goes straight into the cache entry that the read uses, while a failure
 * invalidates that entry.
 */
import { computed } from 'vue'
import { teamKey } from '@/lib/api/team'
import { trainingGroupApi, type TrainingGroups } from '@/lib/api/training-groups'
import type { ApiEnvelope } from '@/lib/requests/envelope'
import { cacheAnswer, invalidate, useRead } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { TRAINING_GROUP_ERROR_TEXTS } from '@/training/body/error-texts'

/** A team's training groups, and all changes to them. Each change returns whether it worked. */
export function useTeamTrainingGroups(teamId: () => number) {
  // A function, so that the read, the cache update and the invalidation use the team that is
  // current when they run.
  const key = () => teamKey(teamId(), 'training-groups')
  const { data: state, isLoading: loading } = useRead(key, () => trainingGroupApi.view(teamId()))

  const writing = <Input extends unknown[]>(
    send: (teamId: number, ...input: Input) => Promise<ApiEnvelope<TrainingGroups>>,
    failed: string,
  ) =>
    useWrite(send, {
      failed,
      texts: TRAINING_GROUP_ERROR_TEXTS,
      quiet: true,
      // The answer may have been lost after the change was made.
      onFailed: () => invalidate(...key()),
    })
  const creation = writing(trainingGroupApi.create, '没建成，再试一次')
  const assignment = writing(trainingGroupApi.assign, '没分成，再试一次')
  const renaming = writing(trainingGroupApi.rename, '没改成，再试一次')
  const removal = writing(trainingGroupApi.remove, '没删掉，再试一次')
  const visibility = writing(trainingGroupApi.setVisibility, '没改成，再试一次')
  // A new write must be listed here too, or it would neither count as busy nor show its error.
  const all = [creation, assignment, renaming, removal, visibility]
  const busy = computed(() => all.some(({ isSending }) => isSending.value))

  const change =
    <Input extends unknown[]>({
      write,
    }: {
      write: (teamId: number, ...input: Input) => Promise<ApiEnvelope<TrainingGroups> | null>
    }) =>
    async (...input: Input): Promise<boolean> => {
      // While one change is being sent, another is refused with false rather than queued.
      if (busy.value) return false
      // Clears the errors of all writes, because `errorText` shows the first one that isn't empty
      // and would otherwise keep an older failure on screen.
      for (const { problem } of all) problem.value = ''
      const answer = await write(teamId(), ...input)
      // An answer without data still counts as a success; the cache is then left as it was.
      if (answer?.data) await cacheAnswer(answer.data, ...key())
      return answer !== null
    }

  const groups = computed(() => state.value?.groups ?? [])
  return {
    state,
    groups,
    groupNameByUser: computed(
      () => new Map(groups.value.flatMap(({ name, userIds }) => userIds.map((id) => [id, name] as const))),
    ),
    loading,
    busy,
    errorText: computed(() => all.map(({ problem }) => problem.value).find(Boolean) ?? ''),
    create: change<[name: string, userIds?: number[]]>(creation),
    assign: change<[groupId: number | null, userIds: number[]]>(assignment),
    rename: change<[groupId: number, name: string]>(renaming),
    remove: change<[groupId: number]>(removal),
    setVisibility: change<[isVisible: boolean]>(visibility),
  }
}
export type TeamTrainingGroups = ReturnType<typeof useTeamTrainingGroups>
