/** The other tabs of the training page, by address. Links to one of them can load it together with the view. */
export const TRAINING_PAGES = {
  calendar: () => import('@/calendar/CalendarView.vue'),
  plan: () => import('@/plans/page/PlanPage.vue'),
  statistics: () => import('./statistics/TrainingStatisticsPanel.vue'),
  segments: () => import('@/segments/hub/SegmentsPage.vue'),
  strength: () => import('@/strength/tab/StrengthConditioningSection.vue'),
}
