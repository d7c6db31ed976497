import { computed, ref, shallowRef } from 'vue'
import { injuriesKey, injurySuggestionsKey } from '@/lib/api/injuries'
import { useRead } from '@/lib/requests/read'
import { bodyKey } from '@/lib/api/status'
import { useWrite } from '@/lib/requests/write'
import { readStored, writeStored } from '@/lib/storage'
import { toast } from '@/lib/toast'
import { INJURY_ERROR_TEXTS } from '@/training/body/error-texts'
import { noticeOf } from '../notice'
import { isMessage, type InjuryDraft } from './injury-draft'
import { isRecorded, record, type WayBack } from './recording'

export function useInjuryDraft(draft: InjuryDraft) {
  const { draftId, action, changes } = draft
  const markKey = `strivon.injuryDraft.${draftId}` as const
  const mark = ref(readStored(markKey))
  function remember(text: 'saved' | 'dismissed' | null) {
    mark.value = text
    writeStored(markKey, text)
  }

  const { data: isThere } = useRead(
    [...injuriesKey, 'draft', draftId],
    async () => ({ code: 200, data: await isRecorded(draft) }),
    { when: () => mark.value === null },
  )
  const doneWord = isMessage(draft) ? '已发送' : '已保存'
  const phase = computed(() => {
    if (mark.value) return mark.value === 'saved' ? 'saved' : 'dismissed'
    if (!isThere.value) return 'open'
    return action === 'CREATE' || action === 'MEMBER_CREATE' ? 'exists' : 'saved'
  })

  const common = { texts: INJURY_ERROR_TEXTS, touches: () => [injuriesKey, injurySuggestionsKey, bodyKey] }
  const saving = useWrite(() => record(draft), { ...common, failed: '保存失败，请重试' })
  const wayBack = shallowRef<WayBack>(null)
  async function save() {
    const answer = await saving.write()
    if (!answer) return
    wayBack.value = answer.data
    remember('saved')
    toast.success(doneWord, noticeOf(markKey, wayBack.value ? takeBack : undefined))
  }

  const takingBack = useWrite(async (undo: () => Promise<unknown>) => ({ code: 200, data: await undo() }), {
    ...common,
    failed: '撤销失败，请重试',
  })
  async function takeBack() {
    if (!wayBack.value || !(await takingBack.write(wayBack.value))) return
    wayBack.value = null
    remember(null)
    const restored = changes.text ? '补充说明还留在记录里' : '伤病记录恢复原样'
    toast.success(`已撤销，${action === 'CREATE' ? '伤病记录已删除' : restored}`, noticeOf(markKey))
  }

  return {
    phase,
    doneWord,
    save,
    dismiss: () => remember('dismissed'),
    isBusy: saving.isSending,
    canTakeBack: computed(() => wayBack.value !== null),
    isTakingBack: takingBack.isSending,
    takeBack,
  }
}
