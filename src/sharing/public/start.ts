import { createApp } from 'vue'
import type { DateKey } from '@/lib/time'
import SharedPage from './SharedPage.vue'

/** A team's session that the visitor opens in the app */
export interface OpenedTeamPlan {
  teamId: number
  planId: number
  date: DateKey
  /** The visitor has just joined it. */
  isNew: boolean
}

/** Shows what a shared link leads to, without the rest of the app. */
export function showSharedPage(token: string, onOpenTeamPlan: (plan: OpenedTeamPlan) => void) {
  createApp(SharedPage, { token, onOpenTeamPlan }).mount('#app')
}
