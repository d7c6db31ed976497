import { sumOf } from '@/lib/checks'

/**
 * How much experience a level needs, and what earns it. The service calculates with these rules, and
 * `GrowthRulesPanel` lists them for the runner.
 */

export const DAILY_CAP = 60

/** Within a band, each level takes the same experience. */
const BANDS = [
  { from: 1, to: 10, each: 7 },
  { from: 10, to: 40, each: 14 },
  { from: 40, to: 70, each: 28 },
  { from: 70, to: 100, each: 60 },
]

export const LEVEL_BANDS = BANDS.map(({ from, to, each }) => {
  const total = each * (to - from)
  return { from, to, each, total, days: Math.round(total / DAILY_CAP) }
})
export const ALL_LEVELS_TOTAL = {
  total: sumOf(LEVEL_BANDS.map(({ total }) => total)),
  days: sumOf(LEVEL_BANDS.map(({ days }) => days)),
}

/** The experience with which a level begins */
export const experienceAt = (level: number): number =>
  sumOf(BANDS.map(({ from, to, each }) => each * Math.max(0, Math.min(level, to) - from)))

export function levelForExperience(experience: number): number {
  const band = BANDS.find(({ to }) => experience < experienceAt(to)) ?? BANDS.at(-1)!
  return Math.min(band.to, band.from + Math.floor((experience - experienceAt(band.from)) / band.each))
}

interface Earning {
  label: string
  note?: string
  points: number
  /** How often it can earn points: per day, or per week in `WEEKLY_EARNINGS` */
  times: number
}

export const DAILY_EARNINGS = {
  checkin: { label: '身体状态打卡', points: 3, times: 1 },
  plan_match: { label: '按课表完成训练', note: '同步训练匹配课表', points: 10, times: 1 },
  feedback: { label: '练后感受', points: 3, times: 3 },
  review: { label: '训练复盘', points: 5, times: 1 },
  activity_note: { label: '训练加备注', points: 2, times: 2 },
  train_sync: { label: '同步训练', points: 5, times: 3 },
  help_teammate: { label: '队友互动', note: '团队消息获表情回应', points: 5, times: 3 },
  comment: { label: '评论互动', points: 2, times: 5 },
  share: { label: '分享成绩', points: 5, times: 1 },
  team_post: { label: '跑团发帖', points: 5, times: 1 },
  group_run: { label: '参加约跑', points: 5, times: 1 },
  team_run: { label: '组队训练', points: 10, times: 1 },
  segment_challenge: { label: '赛段挑战', points: 5, times: 1 },
  evidence: { label: '查看科学依据', points: 1, times: 3 },
  injury: { label: '伤病记录', points: 5, times: 1 },
} satisfies Record<string, Earning>

export const WEEKLY_EARNINGS = {
  weekly_report_view: { label: '查看周报', note: '记录 → 赛段 → 周报', points: 5, times: 1 },
  week_rhythm: { label: '周节奏达标', note: '达成本周目标天数', points: 20, times: 1 },
} satisfies Record<string, Earning>

/** Not limited by the daily cap. Milestones count once for each stage, and bests once for each distance. */
export const ONE_TIME_EARNINGS = {
  milestone: { label: '达成里程碑', points: [10, 20, 30, 50], limit: '一次性' },
  best: { label: '突破个人最好', points: [50], limit: '每个距离一次' },
  week_in_a_row: { label: '连续 7 天训练', points: [20], limit: '一次性' },
  month_in_a_row: { label: '连续 30 天训练', points: [100], limit: '一次性' },
  week_signed_in: { label: '连续 7 天登录', points: [15], limit: '一次性' },
} satisfies Record<string, { label: string; points: number[]; limit: string }>
