import type { ActivityPlanMatch } from '@/lib/api/plan-match'

/** How a match is shown, and what there is to decide. */
export interface MatchState {
  badge: string
  tone: 'plain' | 'success' | 'warning'
  /** The runner changed the session, and both versions can be shown. */
  isChanged: boolean
  question: string
  /** The button that links the run with the session; empty if that isn't offered */
  confirmText: string
  /** The button for changing the session to what was run instead; empty if that isn't offered */
  changeText: string
}

export function matchState(match: ActivityPlanMatch): MatchState {
  const { band, changed, confirmed, canChange, originalPlan, changedPlan } = match
  const isChanged = changed && Boolean(originalPlan && changedPlan)
  const state = { tone: 'plain', isChanged, question: '', confirmText: '', changeText: '' } as const
  if (changed) return { ...state, badge: '已改课' }
  if (confirmed || band === 'AUTO') {
    const changeText = band === 'CHANGE' && canChange ? '变更计划' : ''
    return { ...state, badge: '已关联', tone: 'success', changeText }
  }
  if (band === 'REVIEW') {
    return {
      ...state,
      badge: '待确认',
      tone: 'warning',
      question: '是否按此计划完成？',
      confirmText: '是这节，连起来',
      changeText: canChange ? '临时改课' : '',
    }
  }
  if (band !== 'CHANGE') return { ...state, badge: '' }
  return {
    ...state,
    badge: '计划有出入',
    tone: 'warning',
    question: '训练与计划有出入，是否临时改课？',
    confirmText: canChange ? '仍是这节，连起来' : '',
    changeText: canChange ? '临时改课' : '',
  }
}
