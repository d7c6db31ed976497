import { GROWTH_OFFLINE } from '@/lib/account/growth'
import type { LayoutDefinition } from '@/ui/block-layout/layout-state'

/** The blocks that runners can arrange on the tab 今日开练 */
export const homeTodayLayout: LayoutDefinition<'today' | 'ai' | 'form' | 'body' | 'growth'> = {
  key: 'homeTodayLayout',
  blocks: [
    { id: 'today', label: '今天', column: 'main', fixed: true, fills: true },
    { id: 'ai', label: 'Orv教练的建议', column: 'side' },
    { id: 'form', label: '体力', column: 'side' },
    { id: 'body', label: '身体', column: 'side' },
    ...(GROWTH_OFFLINE ? [] : [{ id: 'growth', label: '成长与激励', column: 'side' } as const]),
  ],
  mobileOrder: ['today', 'ai', 'form', 'body'],
}
