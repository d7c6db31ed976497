import { computed } from 'vue'
import {
  injuriesKey,
  injuryApi,
  injuryKey,
  injurySuggestionsKey,
  ownInjuriesKey,
  type InjuryPayload,
  type InjuryRecord,
} from '@/lib/api/injuries'
import { unwrapEnvelope } from '@/lib/api/envelope'
import { changed, holdAnswer, useRead } from '@/lib/api/read'
import type { ApiEnvelope } from '@/lib/api/records'
import { bodyKey } from '@/lib/api/status'
import { useWrite } from '@/lib/api/write'
import { INJURY_ERROR_TEXTS } from '@/training/body/error-texts'

/** What every change of an injury has in common. The injury itself is in the answer. */
export const injuryWrite = (failed: string) => ({
  failed,
  texts: INJURY_ERROR_TEXTS,
  quiet: true,
  touches: () => [ownInjuriesKey, injurySuggestionsKey, bodyKey],
  // The answer may have been lost after the change was made.
  onFailed: () => navigator.onLine && changed(...injuriesKey),
})

export const holdInjury = (injury: InjuryRecord) => holdAnswer(injury, ...injuryKey(injury.id))

/** Writes a new injury down. After a lost answer it is looked for first, so that it doesn't stand twice. */
export function useNewInjury() {
  let isUnsure = false
  return useWrite(async (injury: InjuryPayload) => {
    const open = isUnsure ? unwrapEnvelope(await injuryApi.listMine(false)).data : null
    const written = open?.find(
      ({ bodySite, startedOn }) => bodySite === injury.bodySite && startedOn === injury.startedOn,
    )
    isUnsure = true
    const answer = await (written ? injuryApi.updateDetails(written.id, injury) : injuryApi.create(injury))
    isUnsure = false
    return answer
  }, injuryWrite('保存失败'))
}

/** One injury and what can be done about it; one thing at a time. Each answers whether it was done. */
export function useInjury(injuryId: () => number, onChanged: (injury: InjuryRecord) => void) {
  const {
    data: injury,
    error,
    refetch,
  } = useRead(
    () => injuryKey(injuryId()),
    () => injuryApi.detail(injuryId()),
  )

  const status = useWrite(injuryApi.updateStatus, injuryWrite('修改失败'))
  const acknowledgement = useWrite(injuryApi.acknowledge, injuryWrite('发送失败'))
  const note = useWrite(injuryApi.addNote, injuryWrite('发送失败'))
  const details = useWrite(injuryApi.updateDetails, injuryWrite('保存失败，请重试'))
  const removal = useWrite(injuryApi.remove, injuryWrite('删除失败'))
  const all = [status, acknowledgement, note, details, removal]
  const isBusy = computed(() => all.some(({ isSending }) => isSending.value))

  /** Whatever went wrong before is told no longer. */
  const begin = () => {
    if (isBusy.value) return false
    for (const { problem } of all) problem.value = ''
    return true
  }
  async function hold(answer: ApiEnvelope<InjuryRecord> | null) {
    if (!answer) return false
    await holdInjury(answer.data)
    onChanged(answer.data)
    return true
  }

  return {
    injury,
    error,
    refetch,
    isBusy,
    problems: {
      status: status.problem,
      details: details.problem,
      rest: computed(() => acknowledgement.problem.value || note.problem.value || removal.problem.value),
    },
    changeStatus: async (...input: Parameters<typeof status.write>) =>
      begin() && hold(await status.write(...input)),
    acknowledge: async (id: number) => begin() && hold(await acknowledgement.write(id)),
    addNote: async (...input: Parameters<typeof note.write>) => begin() && hold(await note.write(...input)),
    saveDetails: async (...input: Parameters<typeof details.write>) =>
      begin() && hold(await details.write(...input)),
    remove: async (id: number) => begin() && (await removal.write(id)) !== null,
  }
}
