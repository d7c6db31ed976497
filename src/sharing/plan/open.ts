import type { TrainSet } from '@/lib/api/records'
import type { DiscussionMessage } from '@/lib/api/team-discussion'
import { useConfirmDialog } from '@/lib/confirm'
import { definePanel } from '@/lib/panels'

/** A planned session that any room can share with people outside the app */
export interface PlanSharing {
  plan: TrainSet
  source: 'personal' | 'team'
  /** The sign-up for it, if the team's discussion already has one */
  signup?: Pick<DiscussionMessage, 'id' | 'signup'>
}
export const planSharePanel = definePanel<PlanSharing>('plan-share', () => import('./PlanShareDesk.vue'))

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
