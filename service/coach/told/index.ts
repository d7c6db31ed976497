import type { Glance } from '../../figures/glance.ts'
import { spaced } from '../../figures/words.ts'
import { otherTellers } from './others.ts'
import { ownTellers } from './own.ts'
import { planTellers } from './planned/index.ts'
import type { Tellers } from './tellers.ts'
import { wordTellers } from './words.ts'

/** What needs no text of his own: it is reckoned from the records, read off the calendar, or looked up. */

const tellers: Tellers = { ...ownTellers, ...planTellers, ...otherTellers, ...wordTellers }

/** 周四跑了多久 asks of what was done, and no plan answers that. */
const isDone = ({ question }: Glance) =>
  /(?<!没)[跑练骑游]了(多|几)/.test(question) && !/[还剩差离]|下[次周个]|[明后]天|计划|排/.test(question)

export const told = (glance: Glance, teller: string) =>
  teller.startsWith('planned') && isDone(glance) ? null : (tellers[teller]!(glance)?.map(spaced) ?? null)
