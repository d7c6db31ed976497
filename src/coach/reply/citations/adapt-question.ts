import type { MessageSource } from '@/lib/api/coach'

/** A session after the example of a cited plan */
export const adaptQuestion = ({ title, locator }: Pick<MessageSource, 'title' | 'locator'>): string =>
  `照${title}${locator ?? ''}那段训练安排的思路，结合我现在的情况给我排一节课。`
