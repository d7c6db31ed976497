import { createPinia } from 'pinia'
import { createApp } from 'vue'
import type { DateKey } from '@/lib/time'
import SharedPage from './SharedPage.vue'

/** A session with the team, which is looked at in the app */
export interface OpenedTeamPlan {
  teamId: number
  planId: number
  date: DateKey
  /** The visitor has just joined it. */
  isNew: boolean
}

/** Whoever follows a link sees this page and nothing else of the app, until a session with a team leads there. */
export function showShared(token: string, onOpenTeamPlan: (plan: OpenedTeamPlan) => void) {
  createApp(SharedPage, { token, onOpenTeamPlan }).use(createPinia()).mount('#app')
}
