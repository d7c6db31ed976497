/*
 * Works out how far a runner has come in each long-term achievement and on which day each stage
 * was reached. Every rule is a small reducer: follow feeds it the activities one by one and notes
 * each stage as the progress passes it. milestonesOf does this for all rules and returns both the
 * stages reached, from which the experience is calculated, and the milestones as the client shows
 * them. The activities must come oldest first, or the days of the stages would be wrong.
 */
import type { GrowthMilestone } from '../../src/lib/api/growth.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { activityEntryFromRecord } from '../../src/training/entries/activity-entries.ts'
import { isRaceRun } from '../../src/training/entries/entry-effort.ts'
import { round } from '../numbers.ts'
import { dayOf, isRun, kilometresOf, type Activity } from '../runs/activity.ts'

/** Long-term achievements, each with several stages */

interface MilestoneRule {
  key: string
  title: string
  unit: string
  criterion: string
  /**
   * Must be in ascending order, because follow stops at the first stage that is still out of
   * reach.
   */
  stages: readonly (readonly [from: number, name: string])[]
  /** The progress after one more activity */
  after: (progress: number, activity: Activity, isNewDay: boolean) => number
}

/**
 * A team's session counts as much as the runner's own, and the experience and the task list use
 * this same test.
 */
export const followsPlan = ({ item: { trainResult } }: Activity) =>
  Boolean(trainResult.correspondingTrainSetId ?? trainResult.correspondingTeamTrainSetId)

const MILESTONE_RULES: readonly MilestoneRule[] = [
  {
    key: 'km_total',
    title: '总里程',
    unit: '公里',
    criterion: '所有跑步的距离相加',
    stages: [
      [100, '第一个一百公里'],
      [500, '五百公里'],
      [1000, '千里之行'],
      [3000, '三千里路'],
      [10_000, '万里长路'],
    ],
    after: (progress, activity) => progress + (isRun(activity) ? kilometresOf(activity) : 0),
  },
  {
    key: 'longest_run',
    title: '最长一次',
    unit: '公里',
    criterion: '一次跑步的最长距离',
    stages: [
      [10, '十公里'],
      [21, '半程'],
      [30, '三十公里'],
      [42, '全程'],
    ],
    // Keeps the maximum instead of a sum: runs of 12 km and 8 km leave the progress at 12.
    after: (progress, activity) => Math.max(progress, isRun(activity) ? kilometresOf(activity) : 0),
  },
  {
    key: 'plan_adherence',
    title: '按课表完成',
    unit: '次',
    criterion: '对上课表的训练次数',
    stages: [
      [10, '守约'],
      [50, '如约而至'],
      [200, '言出必行'],
      [500, '风雨无阻'],
    ],
    after: (progress, activity) => progress + (followsPlan(activity) ? 1 : 0),
  },
  {
    key: 'training_days',
    title: '训练天数',
    unit: '天',
    criterion: '有训练记录的日子',
    stages: [
      [30, '三十天'],
      [100, '一百天'],
      [200, '两百天'],
      [500, '五百天'],
      [1000, '一千天'],
    ],
    // Relies on activities of the same day being next to each other; a day that came up again
    // later would count twice.
    after: (progress, _, isNewDay) => progress + (isNewDay ? 1 : 0),
  },
  {
    key: 'race_count',
    title: '比赛',
    unit: '场',
    criterion: '记录里的比赛',
    stages: [
      [1, '第一次起跑'],
      [5, '五次起跑'],
      [10, '十次起跑'],
      [30, '赛道常客'],
    ],
    after: (progress, activity) =>
      progress + (isRun(activity) && isRaceRun(activityEntryFromRecord(activity.item)) ? 1 : 0),
  },
  {
    key: 'total_hours',
    title: '总时长',
    unit: '小时',
    criterion: '所有训练的时间相加',
    stages: [
      [50, '五十小时'],
      [100, '一百小时'],
      [500, '五百小时'],
      [1000, '一千小时'],
    ],
    // Time counts for every sport, unlike the distances above.
    after: (progress, { item: { summary } }) => progress + parseDurationSeconds(summary?.exerciseTime) / 3600,
  },
]

interface StageReached {
  day: DateKey
  /** 总里程 · 千里之行 */
  label: string
  /** From 0 */
  stage: number
}

function follow({ title, stages, after }: MilestoneRule, activities: readonly Activity[]) {
  let progress = 0
  // Differs from every real day, so the first activity counts as a new day.
  let lastDay = ''
  const reached: StageReached[] = []
  for (const activity of activities) {
    const day = dayOf(activity)
    progress = after(progress, activity, day !== lastDay)
    lastDay = day
    // One activity can pass several stages. A first run of 30 km reaches 10, 21 and 30 at once, as
    // stages 0, 1 and 2 of the same day. The loop ends when no stages are left.
    for (let next = stages[reached.length]; next && progress >= next[0]; next = stages[reached.length])
      reached.push({ day, label: `${title} · ${next[1]}`, stage: reached.length })
  }
  // Rounded only here, so that stages are compared with the exact progress.
  return { progress: round(progress, 1), reached }
}

export function milestonesOf(activities: readonly Activity[]) {
  const followed = MILESTONE_RULES.map((rule) => ({ rule, ...follow(rule, activities) }))
  return {
    reached: followed.flatMap((one) => one.reached),
    milestones: followed.map(({ rule, progress, reached }): GrowthMilestone => {
      const { key, title, unit, criterion, stages } = rule
      const tier = reached.length
      // The next stage to reach, or the last one once all are done. With 600 km in total, two
      // stages are reached and the target is 1000.
      const [target] = stages[tier] ?? stages.at(-1)!
      return {
        key,
        title,
        unit,
        criterion,
        progress,
        target,
        tier,
        unlocked: tier > 0,
        tierTitle: stages[tier - 1]?.[1] ?? null,
        progressLabel: `${progress.toLocaleString('zh-CN')} / ${target.toLocaleString('zh-CN')} ${unit}`,
        stages: stages.map(([from, label], index) => ({
          label,
          reached: index < tier,
          detail: `${from.toLocaleString('zh-CN')} ${unit}`,
        })),
      }
    }),
  }
}
