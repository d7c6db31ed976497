import type { ChatAttachment, DiscussionReference, ForwardCard, MediaType } from '@/lib/api/talk'
import { openPage } from '@/lib/navigation'
import { resolveErrorText } from '@/lib/requests/errors'
import { toast } from '@/lib/toast'
import { attachmentUrl } from '@/talk/files'
import { useTalkDialogs } from '@/talk/viewer/useTalkDialogs'
import { accessPathOf } from '@/training/reading'
import { findTeamSession } from '@/training/teams/find-session'
import { openDiscussion } from '../open'

/** The dialogs and pages that a message opens */
export function useDiscussionDialogs(teamId: number) {
  const layers = useTalkDialogs()
  const { plan, viewed, analyzed } = layers
  const openUrl = (address: string, mediaType: MediaType, fileName?: string | null) =>
    viewed.show({ address, mediaType, fileName })

  async function openPlan({ id: planId, summary }: DiscussionReference) {
    const date = summary?.planDate?.slice(0, 10)
    try {
      const session = date && (await findTeamSession({ teamId, planId, date }))
      if (session) plan.show(session)
      else toast.info('该计划已不可用')
    } catch (failure) {
      toast.error(resolveErrorText(failure, '无法加载计划详情'))
    }
  }

  /** The sender may have shared somebody else's run. */
  const openRun = (id: number, ownerId: number | null = null) =>
    openPage('activity', { id, ...accessPathOf({ userId: ownerId, teamId }) })

  return {
    layers,
    analyze: (userId: number) => analyzed.show({ userId }),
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
export type DiscussionDialogs = ReturnType<typeof useDiscussionDialogs>
