import { get, post, put } from '../requests/requests'

export const growthApi = {
  me: () => get('/growth/me'),
  tasks: () => get('/growth/tasks'),
  attributes: () => get('/growth/attributes'),
  /** On how many days a week the runner means to train. */
  setRhythmTarget: (targetDays: number) =>
    put('/growth/rhythm-target', undefined, { params: { targetDays } }),
  acknowledgeComeback: () => post('/growth/comeback-seen'),
  weeklyReport: () => get('/growth/weekly-report'),
  teamWeeklyReports: (teamId: number) => get(`/teams/${teamId}/growth/weekly-reports`),
}

export const teamGrowthApi = {
  leaderboard: (teamId: number) => get(`/teams/${teamId}/growth/leaderboard`),
}
