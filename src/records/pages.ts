/** What stands beside the records, by its address; whoever leads there can ask for it along with the view. */
export const TRAINING_PAGES = {
  calendar: () => import('@/calendar/CalendarView.vue'),
  plan: () => import('@/plans/page/PlanPage.vue'),
  statistics: () => import('./statistics/TrainingStatisticsPanel.vue'),
  segments: () => import('@/segments/hub/SegmentsPage.vue'),
  strength: () => import('@/strength/tab/StrengthConditioningSection.vue'),
}
