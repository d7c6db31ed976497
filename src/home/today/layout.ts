import type { LayoutDefinition } from '@/ui/block-layout/layout-state'

/** The blocks of the first page beside today's session */
export const homeTodayLayout: LayoutDefinition<'today' | 'ai' | 'form' | 'body'> = {
  key: 'homeTodayLayout',
  blocks: [
    { id: 'today', label: '今天', column: 'main', fixed: true, fills: true },
    { id: 'ai', label: 'Orv教练的建议', column: 'side' },
    { id: 'form', label: '体力', column: 'side' },
    { id: 'body', label: '身体', column: 'side' },
  ],
  mobileOrder: ['today', 'ai', 'form', 'body'],
}
