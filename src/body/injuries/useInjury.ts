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
import { dataOf, unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import { cacheAnswer, invalidate, useRead } from '@/lib/requests/read'
import { bodyKey } from '@/lib/api/status'
import { isRemovedFrom, useWrite } from '@/lib/requests/write'
import type { Form, UnsavedWork } from '@/lib/form'
import { runnerId } from '@/lib/session'
import { todayKey } from '@/lib/time'
import { INJURY_ERROR_TEXTS } from '@/training/body/error-texts'
import { FIELD_NAMES, injuryForm, injuryPayload, type InjuryForm } from './injury-form'

/**
 * Options for writes about injuries. `touches` leaves out the injury itself: if the answer contains it, the caller
 * caches it.
 */
export const injuryWriteOptions = (failed: string) => ({
  failed,
  texts: INJURY_ERROR_TEXTS,
  quiet: true,
  touches: () => [ownInjuriesKey, injurySuggestionsKey, bodyKey],
  // The answer may have been lost after the change was made.
  onFailed: () => navigator.onLine && invalidate(...injuriesKey),
})

export const cacheInjury = (injury: InjuryRecord) => cacheAnswer(injury, ...injuryKey(injury.id))

/** Saves a new injury, or changes a recorded one. */
export function useInjurySaving(form: Form<InjuryForm>, injuryId?: number) {
  const { data: known } = useRead(ownInjuriesKey, injuryApi.listMine, { when: !injuryId })
  /** The injury had healed before this or an earlier attempt to save. One that fails halfway leaves it open. */
  let hasHealed = false
  async function change(id: number, injury: InjuryPayload) {
    const saved = await injuryApi.updateDetails(id, injury)
    unwrapEnvelope(saved)
    // The first request reopens the injury. Only a status that was changed here may do that.
    return hasHealed && !form.changed().includes('status') ? injuryApi.updateStatus(id, 'RECOVERED') : saved
  }
  return form.useWrite(
    (injury: InjuryPayload) => (injuryId ? change(injuryId, injury) : injuryApi.create(injury)),
    {
      ...injuryWriteOptions('保存失败，请重试'),
      needsRecord: true,
      async overLatest(injury) {
        if (!injuryId) return [injury]
        const now = await dataOf(injuryApi.detail(injuryId))
        if (!(await form.resolveConflicts(injuryForm(now, todayKey()), FIELD_NAMES))) return null
        hasHealed ||= now.status === 'RECOVERED'
        return [injuryPayload(form.values)]
      },
      known: () => known.value,
      async findSent([sent], isNew) {
        if (injuryId) return null
        const answer = unwrapEnvelope(await injuryApi.listMine())
        const written = answer.data.find(
          (one) =>
            isNew(one) &&
            one.bodySite === sent.bodySite &&
            (!sent.startedOn || one.startedOn === sent.startedOn),
        )
        return written && { ...answer, data: written }
      },
    },
  )
}

/** One injury and what can be done about it, one thing at a time. Each action returns whether it succeeded. */
export function useInjury(
  injuryId: () => number,
  onChanged: (injury: InjuryRecord) => void,
  /** The form in which a note is typed */
  noteForm: Pick<UnsavedWork, 'useWrite'>,
) {
  const {
    data: injury,
    error,
    refetch,
  } = useRead(
    () => injuryKey(injuryId()),
    () => injuryApi.detail(injuryId()),
  )

  const status = useWrite(injuryApi.updateStatus, injuryWriteOptions('修改失败'))
  const acknowledgement = useWrite(injuryApi.acknowledge, injuryWriteOptions('发送失败'))
  const note = noteForm.useWrite(injuryApi.addNote, {
    ...injuryWriteOptions('发送失败'),
    known: () => injury.value?.events,
    async findSent([id, sent], isNew) {
      const answer = unwrapEnvelope(await injuryApi.detail(id))
      const isThere = answer.data.events?.some(
        (one) =>
          isNew(one) && one.kind === 'NOTE' && one.authorId === runnerId.value && one.text === sent.trim(),
      )
      return isThere && answer
    },
  })
  const removal = useWrite(injuryApi.remove, {
    ...injuryWriteOptions('删除失败'),
    isDone: isRemovedFrom(injuryApi.listMine),
  })
  const all = [status, acknowledgement, note, removal]
  const isBusy = computed(() => all.some(({ isSending }) => isSending.value))

  /** False while something is being sent; otherwise clears earlier errors */
  const begin = () => {
    if (isBusy.value) return false
    for (const { problem } of all) problem.value = ''
    return true
  }
  async function finish(answer: ApiEnvelope<InjuryRecord> | null) {
    if (!answer) return false
    await cacheInjury(answer.data)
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
      rest: computed(() => acknowledgement.problem.value || note.problem.value || removal.problem.value),
    },
    changeStatus: async (...input: Parameters<typeof status.write>) =>
      begin() && finish(await status.write(...input)),
    acknowledge: async (id: number) => begin() && finish(await acknowledgement.write(id)),
    addNote: async (...input: Parameters<typeof note.write>) => begin() && finish(await note.write(...input)),
    remove: async (id: number) => begin() && (await removal.write(id)) !== null,
  }
}
