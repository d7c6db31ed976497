import { defineAsyncComponent } from 'vue'

/** The panels in which managers decide who joins the team, and which QQ groups its bot may read */
export const ADMINISTRATION_PANELS = [
  {
    key: 'joinRequests',
    title: '团队申请',
    panel: defineAsyncComponent(() => import('./JoinRequestsPanel.vue')),
  },
  { key: 'invite', title: '邀请用户', panel: defineAsyncComponent(() => import('./InvitePanel.vue')) },
  { key: 'qqBot', title: 'QQ 群机器人', panel: defineAsyncComponent(() => import('./QqBotPanel.vue')) },
] as const
export type AdministrationPanel = (typeof ADMINISTRATION_PANELS)[number]['key']
