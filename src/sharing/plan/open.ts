import type { TrainSet } from '@/lib/api/records'
import type { DiscussionMessage } from '@/lib/api/team-discussion'
import { useConfirmDialog } from '@/lib/confirm'
import { defineDialogPanel } from '@/lib/panels'

/** A planned session to share, from the runner's own plan or from a team's */
export interface PlanSharing {
  plan: TrainSet
  source: 'personal' | 'team'
  /** Set if the session is shared from its sign-up in the team's discussion */
  signup?: Pick<DiscussionMessage, 'id' | 'signup'>
}
export const planSharePanel = defineDialogPanel<PlanSharing>(
  'plan-share',
  () => import('./PlanShareDialog.vue'),
  { propsOf: (request) => ({ request }) },
)

export const sharePlan = (plan: TrainSet, source: PlanSharing['source'], signup?: PlanSharing['signup']) =>
  planSharePanel.open({ plan, source, signup })

/** Asks whether to share a session that was just published to the team. */
export async function offerToShare(plan: TrainSet) {
  const isWanted = await useConfirmDialog().confirm({
    title: '已发布，分享训练？',
    description: '分享处方与活动，可加入团队或个人计划。分享时会在团队讨论里发起报名。',
    confirmText: '分享',
    cancelText: '暂不',
  })
  if (isWanted) sharePlan(plan, 'team')
}
