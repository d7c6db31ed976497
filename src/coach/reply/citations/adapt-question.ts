import type { MessageSource } from '@/lib/api/coach'

/** Asks for a session that follows the example of a cited plan. */
export const adaptPlanQuestion = ({ title, locator }: Pick<MessageSource, 'title' | 'locator'>): string =>
  `照${title}${locator ?? ''}那段训练安排的思路，结合我现在的情况给我排一节课。`
