/** The training page's parts besides the records, by their names in the address. Links can load them with the page. */
export const TRAINING_PAGES = {
  calendar: () => import('@/calendar/CalendarView.vue'),
  plan: () => import('@/plans/page/PlanPage.vue'),
  statistics: () => import('./statistics/TrainingStatisticsPanel.vue'),
  segments: () => import('@/segments/hub/SegmentsPage.vue'),
  strength: () => import('@/strength/tab/StrengthConditioningSection.vue'),
}
