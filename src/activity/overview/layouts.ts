import type { LayoutDefinition } from '@/ui/block-layout/layout-state'

/** The blocks of an activity's overview. Runs have one arrangement, all other sports another. */
export type OverviewBlock =
  | 'summary'
  | 'conversations'
  | 'charts'
  | 'details'
  | 'together'
  | 'streak'
  | 'loadTrend'
  | 'effort'
  | 'map'
  | 'trainingStatus'
  | 'proofs'

export const activityLayout: LayoutDefinition<OverviewBlock> = {
  key: 'activityLayout',
  blocks: [
    { id: 'summary', label: '概要', column: 'main' },
    { id: 'conversations', label: '聊过这次训练', column: 'main' },
    { id: 'charts', label: '图表', column: 'main' },
    { id: 'streak', label: '连续打卡', column: 'main' },
    { id: 'loadTrend', label: '最近 30 天负荷', column: 'main' },
    { id: 'effort', label: '峰值强度', column: 'main' },
    { id: 'map', label: '轨迹地图', column: 'side', stays: '18.4rem' },
    { id: 'details', label: '明细', column: 'side' },
    { id: 'together', label: '一起跑的人', column: 'side' },
    { id: 'trainingStatus', label: '训练状态', column: 'side' },
    { id: 'proofs', label: '证明照片', column: 'side' },
  ],
  mobileOrder: [
    'map',
    'summary',
    'conversations',
    'charts',
    'details',
    'together',
    'streak',
    'loadTrend',
    'effort',
    'trainingStatus',
    'proofs',
  ],
}

/** Only a run's page shows who trained together. */
export const activityLayoutNonRun: LayoutDefinition<OverviewBlock> = {
  key: 'activityLayoutNonRun',
  blocks: activityLayout.blocks.filter(({ id }) => id !== 'together'),
  mobileOrder: activityLayout.mobileOrder.filter((id) => id !== 'together'),
}

/** Beside the open coach, the map comes last if the page has a single column. */
export const withMapLast = ({ mobileOrder, ...layout }: LayoutDefinition<OverviewBlock>) => ({
  ...layout,
  mobileOrder: [...mobileOrder.filter((block) => block !== 'map'), 'map' as const],
})
