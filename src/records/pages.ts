/** What the training page shows besides the records, by its name in the address. Links can load it with the view. */
export const TRAINING_PAGES = {
  calendar: () => import('@/calendar/CalendarView.vue'),
  plan: () => import('@/plans/page/PlanPage.vue'),
  statistics: () => import('./statistics/TrainingStatisticsPanel.vue'),
  segments: () => import('@/segments/hub/SegmentsPage.vue'),
  strength: () => import('@/strength/tab/StrengthConditioningSection.vue'),
}
