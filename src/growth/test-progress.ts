import type { GrowthProgress } from '@/lib/api/growth'

/** For tests: a Sunday, with three days of training in its week */
export const sampleProgress: GrowthProgress = {
  level: 10,
  spiritPower: 65,
  currentLevelExp: 63,
  nextLevelExp: 77,
  expToday: 5,
  expTodayBehavior: 5,
  expTodayOneOff: 0,
  dailyPotentialPoints: 30,
  recoveryMode: false,
  weekActiveDays: 3,
  weekRhythmTargetDays: 3,
  weekRhythmAwarded: true,
  weekTrainedDays: [1, 3, 7],
  tasks: [
    { key: 'checkin', title: '打卡', category: 'daily', completed: true },
    { key: 'plan_match', title: '练完', category: 'daily' },
    { key: 'week_community', title: '一起练', category: 'weekly' },
  ],
  optionalTasks: [],
  weeklyTasks: [],
  recentEvents: [{ id: 1, points: 5, label: '同步训练', occurredOn: '2026-03-01' }],
  milestones: [],
}
