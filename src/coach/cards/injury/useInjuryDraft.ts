/*
 * Follows one drafted injury change from open to saved or dismissed. The decision is stored under
 * the draft's id and outranks everything else; only while there is none does a read find out
 * whether the draft is recorded already. Saving writes first and sets the mark afterwards, so a
 * failed write never marks the draft as saved.
 */
import { computed, ref } from 'vue'
import { injuriesKey, injurySuggestionsKey } from '@/lib/api/injuries'
import { answerWith } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { bodyKey } from '@/lib/api/status'
import { useWrite } from '@/lib/requests/write'
import { readStored, writeStored } from '@/lib/storage'
import { toast } from '@/lib/toast'
import { INJURY_ERROR_TEXTS } from '@/training/body/error-texts'
import { isMessageToMember, type InjuryDraft } from './injury-draft'
import { isRecorded, storeInjuryDraft } from './recording'

export function useInjuryDraft(draft: InjuryDraft) {
  const { draftId, action } = draft
  const markKey = `strivon.injuryDraft.${draftId}` as const
  const mark = ref(readStored(markKey))
  function remember(text: 'saved' | 'dismissed') {
    mark.value = text
    writeStored(markKey, text)
  }

  const { data: isThere } = useRead(
    [...injuriesKey, 'draft', draftId],
    async () => answerWith(await isRecorded(draft)),
    { when: () => mark.value === null },
  )
  const doneWord = isMessageToMember(draft) ? '已发送' : '已保存'
  const phase = computed(() => {
    if (mark.value) return mark.value === 'saved' ? 'saved' : 'dismissed'
    if (!isThere.value) return 'open'
    // Without a stored mark, a recorded draft is `exists` for the two creating actions and `saved`
    // for the others, such as an update.
    return action === 'CREATE' || action === 'MEMBER_CREATE' ? 'exists' : 'saved'
  })

  const saving = useWrite(() => storeInjuryDraft(draft), {
    failed: '保存失败，请重试',
    texts: INJURY_ERROR_TEXTS,
    touches: () => [injuriesKey, injurySuggestionsKey, bodyKey],
    findSent: async () => (await isRecorded(draft)) && answerWith(null),
  })
  async function save() {
    // Returning here keeps the mark and the toast for writes that succeeded.
    if (!(await saving.write())) return
    remember('saved')
    toast.success(doneWord)
  }

  return {
    phase,
    doneWord,
    save,
    dismiss: () => remember('dismissed'),
    isBusy: saving.isSending,
  }
}
