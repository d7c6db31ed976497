import { computed, ref } from 'vue'
import { injuryForm, injuryPayload } from '@/body/injuries/injury-form'
import { unwrapEnvelope } from '@/lib/api/envelope'
import {
  injuriesKey,
  injuryApi,
  injurySuggestionsKey,
  type InjuryPayload,
  type InjuryRecord,
} from '@/lib/api/injuries'
import { useRead } from '@/lib/api/read'
import type { ApiEnvelope } from '@/lib/api/records'
import { bodyKey } from '@/lib/api/status'
import { resolveErrorText } from '@/lib/api/errors'
import { useWrite } from '@/lib/api/write'
import { readStored, writeStored } from '@/lib/storage'
import { todayKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { INJURY_ERROR_TEXTS } from '@/training/body/error-texts'
import { withUndo } from '@/training/changing/entry-actions'
import { hasSameSite, isMessage, isReflected, type InjuryDraft, type InjuryFields } from './injury-draft'

/** What the runner changes, and everything else as it stands: a note that the draft doesn't mention stays. */
function payloadOf(
  { bodySite, status, startedOn, note }: InjuryFields,
  injury?: InjuryRecord,
): InjuryPayload {
  const isMoved = bodySite && bodySite !== injury?.bodySite
  const place = isMoved ? { bodySite, bodyRegion: null, bodyPart: null, side: null } : {}
  const known = { ...injury, ...place }
  return injuryPayload(
    injuryForm(
      {
        ...known,
        ...(status && { status }),
        ...(startedOn && { startedOn }),
        ...(note && { note }),
      },
      todayKey(),
    ),
  )
}

/** Whether the change is in the records, whoever made it */
async function readPresence(draft: InjuryDraft): Promise<ApiEnvelope<boolean>> {
  const { action, injuryId, teamId, memberUserId } = draft
  if (action === 'UPDATE' || action === 'MEMBER_RESPOND') {
    const { data } = unwrapEnvelope(await injuryApi.detail(injuryId!))
    return { code: 200, data: isReflected(draft, data) }
  }
  const open = await (action === 'CREATE'
    ? injuryApi.listMine(false)
    : injuryApi.listForMember(teamId!, memberUserId!, false))
  const injuries = (unwrapEnvelope(open).data ?? []) as InjuryRecord[]
  return { code: 200, data: hasSameSite(draft, injuries) }
}

const NOTHING: InjuryFields = { bodySite: '', status: null, startedOn: null, note: '', text: '' }

/** Each part of a change is sent only where it isn't so yet, so that a second try repeats nothing. */
async function update(draft: InjuryDraft): Promise<ApiEnvelope<InjuryRecord>> {
  const id = draft.injuryId!
  let answer = unwrapEnvelope(await injuryApi.detail(id))
  const isSo = (changes: Partial<InjuryFields>) =>
    isReflected({ ...draft, respond: null, changes: { ...NOTHING, ...changes } }, answer.data)
  const { text, ...details } = { ...draft.changes, status: null }
  // One that has healed doesn't open again because its note is another one.
  const status = draft.changes.status ?? answer.data.status
  if (!isSo(details))
    answer = unwrapEnvelope(await injuryApi.updateDetails(id, payloadOf({ ...details, text }, answer.data)))
  if (!isSo({ status })) answer = unwrapEnvelope(await injuryApi.updateStatus(id, status))
  if (!isSo({ text })) answer = unwrapEnvelope(await injuryApi.addNote(id, text))
  return answer
}

function send(draft: InjuryDraft): Promise<ApiEnvelope<unknown>> {
  const { action, respond, changes, injuryId, teamId, memberUserId } = draft
  if (action === 'CREATE') return injuryApi.create(payloadOf(changes))
  if (action === 'MEMBER_CREATE') return injuryApi.createForMember(teamId!, memberUserId!, payloadOf(changes))
  if (action === 'UPDATE' || respond === 'STATUS') return update(draft)
  return respond === 'ACK' ? injuryApi.acknowledge(injuryId!) : injuryApi.addNote(injuryId!, changes.text)
}

export function useInjuryDraft(draft: InjuryDraft) {
  const { draftId, action } = draft
  const markKey = `strivon.injuryDraft.${draftId}`
  const mark = ref(readStored(markKey))
  function remember(text: 'saved' | 'dismissed' | null) {
    mark.value = text
    writeStored(markKey, text)
  }

  const { data: isThere, refetch } = useRead([...injuriesKey, 'draft', draftId], () => readPresence(draft), {
    when: () => mark.value === null,
  })
  const doneWord = isMessage(draft) ? '已发送' : '已保存'
  const phase = computed(() => {
    if (mark.value) return mark.value === 'saved' ? 'saved' : 'dismissed'
    if (!isThere.value) return 'open'
    return action === 'CREATE' || action === 'MEMBER_CREATE' ? 'exists' : 'saved'
  })

  const common = { texts: INJURY_ERROR_TEXTS, touches: () => [injuriesKey, injurySuggestionsKey, bodyKey] }
  const saving = useWrite(() => send(draft), {
    ...common,
    failed: '保存失败，请重试',
    quiet: true,
  })
  const removing = useWrite(injuryApi.remove, { ...common, failed: '删除失败' })

  const createdId = ref<number>()
  async function takeBack() {
    if (!createdId.value || !(await removing.write(createdId.value))) return
    createdId.value = undefined
    remember(null)
    toast.success('已撤销，伤病记录已删除')
  }

  const isBusy = ref(false)
  /** It may have been written on another device, or by a try that was never answered: nothing goes before that is known. */
  async function saveOnce(): Promise<void> {
    const before = await refetch()
    if (before.error) throw before.error
    if (before.data) return
    const answer = await saving.write()
    if (!answer && (await refetch()).data !== true) throw new Error(saving.problem.value)
    if (action === 'CREATE') createdId.value = (answer?.data as InjuryRecord | undefined)?.id
  }
  async function save() {
    if (isBusy.value) return
    isBusy.value = true
    try {
      await saveOnce()
      remember('saved')
      toast.success(doneWord, withUndo(createdId.value ? takeBack : undefined))
    } catch (failure) {
      toast.error(saving.problem.value || resolveErrorText(failure, '网络异常，请重试', INJURY_ERROR_TEXTS))
    } finally {
      isBusy.value = false
    }
  }

  return {
    phase,
    doneWord,
    save,
    dismiss: () => remember('dismissed'),
    isBusy,
    canTakeBack: computed(() => createdId.value !== undefined),
    isTakingBack: removing.isSending,
    takeBack,
  }
}
