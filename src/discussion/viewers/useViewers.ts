import { computed, ref, shallowRef } from 'vue'
import type { TrainSet } from '@/lib/api/records'
import type { ChatAttachment, DiscussionReference, ForwardCard, MediaType } from '@/lib/api/talk'
import { teamScheduleApi } from '@/lib/api/team-schedule'
import { openPage } from '@/lib/navigation'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { resolveErrorText } from '@/lib/requests/errors'
import { runnerId } from '@/lib/session'
import { toast } from '@/lib/toast'
import { attachmentUrl } from '@/talk/files'
import { openDiscussion } from '../open'

/** What opens from a message */
export function useViewers(teamId: number) {
  const seen = shallowRef<{ address: string; mediaType: MediaType; fileName?: string | null } | null>(null)
  const isSeeing = ref(false)
  function openUrl(address: string, mediaType: MediaType, fileName?: string | null) {
    seen.value = { address, mediaType, fileName }
    isSeeing.value = true
  }

  const plan = shallowRef<TrainSet | null>(null)
  const showsPlan = ref(false)
  async function openPlan({ id, summary }: DiscussionReference) {
    const date = summary?.planDate?.slice(0, 10)
    try {
      const range = date ? { dateFrom: date, dateTo: date } : null
      const found = range && unwrapEnvelope(await teamScheduleApi.getTeamTrainSets(teamId, range)).data
      plan.value = found?.teamTrainSets.find((one) => one.id === id) ?? null
      showsPlan.value = plan.value !== null
      if (!plan.value) toast.info('该计划已不可用')
    } catch (failure) {
      toast.error(resolveErrorText(failure, '无法加载计划详情'))
    }
  }

  const openRun = (id: number, ownerId?: number | null) =>
    openPage('activity', { id, teamId: ownerId === runnerId.value ? null : teamId })

  /** Whose body is looked at */
  const examined = ref<number | null>(null)

  return {
    seen,
    isSeeing,
    plan,
    showsPlan,
    examined,
    isExamining: computed({
      get: () => examined.value !== null,
      set: (isOpen) => {
        if (!isOpen) examined.value = null
      },
    }),
    openUrl,
    openMedia: (attachment: ChatAttachment) =>
      openUrl(attachmentUrl(attachment), attachment.mediaType, attachment.fileName),
    openRun,
    openReference(reference: DiscussionReference) {
      if (reference.kind === 'PLAN') void openPlan(reference)
      else openRun(reference.id, reference.summary?.ownerId)
    },
    openForwardSource({ canOpen, sourceTeamId, sourceMessageId }: ForwardCard) {
      if (canOpen && sourceTeamId && sourceMessageId) openDiscussion(sourceTeamId, sourceMessageId)
    },
  }
}
export type Viewers = ReturnType<typeof useViewers>
