import { expect, test } from 'vitest'
import { workoutFault } from '../../src/editing/plan-edit/plan-form.ts'
import { hasTrainingTarget } from '../../src/training/workout/tree.ts'
import { sessionFacts } from '../../src/training/session/facts.ts'
import { pastedSessions } from './pasted-sessions.ts'

const THURSDAY = '2026-01-08'

/** 01-13 RUN 慢跑 8 公里 (8 km) */
const written = (plan: string) =>
  pastedSessions(`原样录进课表：\n${plan}`, THURSDAY).map(({ date, details }) => {
    const { km } = sessionFacts(details)
    return `${date.slice(5)} ${details.activityType} ${details.description ?? details.name}${km ? ` (${km} km)` : ''}`
  })

test.each<[form: string, plan: string, sessions: string[]]>([
  [
    'a whole week',
    `周一：休息
周二：5×800m 配速3'50 间歇90秒
周三：E跑 8km 心率<145
周四：力量
周五：游泳 1500米
周六 慢跑 8 公里
周日 5×800m`,
    [
      "01-13 RUN 5×800m 配速3'50 间歇90秒",
      '01-14 RUN E跑 8km 心率<145',
      '01-15 STRENGTH 力量',
      '01-16 SWIM 游泳 1500米',
      '01-17 RUN 慢跑 8 公里 (8 km)',
      '01-18 RUN 5×800m (4 km)',
    ],
  ],
  [
    'a week with dates, of which some are over',
    '本周（1/5-1/11）\n1/5 周一 休息\n1/7 周三 10K\n1/9 周五 10K\n周日（1月11日）：长距离 25公里',
    ['01-09 RUN 10K (10 km)', '01-11 RUN 长距离 25公里 (25 km)'],
  ],
  [
    'a table',
    '| 日期 | 内容 | 里程 |\n| --- | --- | --- |\n| 周一 | 休息 | - |\n| 周二 | 轻松跑 | 8km |',
    ['01-13 RUN 轻松跑 8km (8 km)'],
  ],
  [
    'next week, several days in a row',
    '下周课表\n周五至周日 早上 慢跑\n',
    ['01-16', '01-17', '01-18'].map((day) => `${day} RUN 早上 慢跑`),
  ],
  [
    'one line',
    '周二四 E 8km，周三 核心，周六 热身 2 公里；6×800米',
    [
      '01-13 RUN E 8km (8 km)',
      '01-14 STRENGTH 核心',
      '01-15 RUN E 8km (8 km)',
      '01-17 RUN 热身 2 公里；6×800米',
    ],
  ],
  [
    'lines whose days aren’t understood',
    '星期二、礼拜四 核心\n周末 长距离 15 公里\n週五 慢跑\n减量周\n第二周（1/19-1/25）\n周一 休息',
    ['01-13 STRENGTH 核心', '01-15 STRENGTH 核心', '01-16 RUN 慢跑'],
  ],
  ['a later week', '第三周（1/18-1/24）\n周二 慢跑 8 公里', ['01-20 RUN 慢跑 8 公里 (8 km)']],
  ['a table with a column for each day', '周一\t周二\t周三\n休息\t慢跑8km\t6×800m', []],
  ['days behind the sessions', '长距离 20km（周日）\n节奏跑 8km（周四）', []],
])(
  'from %s, only sessions that are understood as a whole get amounts, and all others keep their words',
  (_form, plan, sessions) => {
    expect(written(plan)).toEqual(sessions)
  },
)

test('a pasted session has no pace that nobody wrote, and can be saved in the form', () => {
  const pasted = pastedSessions('录进课表：\n明天 力量\n后天 慢跑 8 公里\n周日 6×800m', THURSDAY)
  expect(pasted).toHaveLength(3)
  for (const { details } of pasted) {
    expect(details.paceRange).toBeUndefined()
    expect(hasTrainingTarget(details.trainTask)).toBe(false)
    expect(workoutFault(details.trainTask ?? null)).toBe('')
  }
})
