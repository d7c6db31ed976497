import { monthDayWithYear, type DateKey, type WeekRange } from '@/lib/time'
import { slashDate } from '@/training/format'

/** A suggestion with which a conversation can begin */
export interface StarterTask {
  key: string
  title: string
  /** Beside the title */
  context: string
  description: string
  /** What the coach is asked */
  send: string
  /** The answer suggests running, so the task isn't offered to runners who mustn't run. */
  plansRun?: true
}

export const CHECKIN_TASK = {
  key: 'checkin_analyze',
  send: '结合我最近的身体状态打卡、伤病和训练负荷，帮我分析一下现在的状态，今天该怎么练？',
}

export const NEWCOMER_TASKS: readonly StarterTask[] = [
  {
    key: 'newcomer_start',
    title: '刚开始跑步',
    description: '一周跑几次、每次跑多久',
    context: '起步',
    send: '刚开始跑还没记录，一周跑几次、每次多久、强度怎么控？',
    plansRun: true,
  },
  {
    key: 'newcomer_first_week',
    title: '帮我排第一周',
    description: '按现状排第一周轻松课',
    context: '第一周',
    send: '还没训练记录，先问几个必要问题再排第一周。',
    plansRun: true,
  },
  {
    key: 'newcomer_race',
    title: '备战一场比赛',
    description: '按赛期看现在怎么准备',
    context: '比赛',
    send: '想备战比赛但没记录，问我距离和日期，再说怎么开始。',
  },
]

interface Known {
  today: DateKey
  /** Monday to Sunday */
  week: WeekRange
  /** `name` is empty for default names such as Morning Run. */
  latest: { date: DateKey; name: string } | null
}

function latestTask({ date, name }: NonNullable<Known['latest']>, today: DateKey): StarterTask {
  const quoted = name && `「${name}」`
  return {
    key: 'latest_activity',
    title: quoted ? `复盘${quoted}` : '复盘最近训练',
    description: '看完成度与负荷，给下次训练建议',
    context: date === today ? '今天的训练' : monthDayWithYear(date, today),
    send: `分析${date}训练${quoted}的负荷、完成度，给下次训练建议。`,
  }
}

export const tasksFor = ({ today, week: { dateFrom, dateTo }, latest }: Known): StarterTask[] => [
  ...(latest ? [latestTask(latest, today)] : []),
  {
    key: 'current_week',
    title: '评估本周负荷',
    description: '查训练与恢复是否失衡，给后续调整',
    context: `${slashDate(dateFrom)}–${slashDate(dateTo)}`,
    send: `看本周（${dateFrom} 至 ${dateTo}）完成情况：负荷是否过重、恢复够不够、后续怎么调。`,
  },
  {
    key: 'recent_training',
    title: '总结近期训练',
    description: '看近期趋势、亮点与注意点',
    context: '近期记录',
    send: '按我最近的训练记录，总结训练趋势、亮点和注意点。',
  },
  {
    key: 'recovery_check',
    title: '检查恢复状态',
    description: '按近期负荷看疲劳风险，今天该练还是休',
    context: '今天',
    send: `结合截至${today}的负荷与恢复，判断疲劳风险及今天练还是休。`,
  },
  {
    key: 'next_session',
    title: '安排下次训练',
    description: '按近期完成情况定下次课型、强度和时长',
    context: '下一次',
    send: '按近期记录和完成情况，定下次课型、强度、时长及原因。',
    plansRun: true,
  },
]

/**
 * Returns a function that picks two or three tasks at random. Each task keeps its rank, so that the suggestions don't
 * change with every call.
 */
export function starterPicker(random = Math.random) {
  const count = random() < 0.5 ? 2 : 3
  const ranks = new Map<string, number>()
  const rankOf = ({ key }: StarterTask) => {
    if (!ranks.has(key)) ranks.set(key, random())
    return ranks.get(key)!
  }
  return (tasks: readonly StarterTask[]): StarterTask[] =>
    tasks
      .map((task) => ({ task, rank: rankOf(task) }))
      .sort((one, other) => one.rank - other.rank)
      .slice(0, count)
      .map(({ task }) => task)
}
