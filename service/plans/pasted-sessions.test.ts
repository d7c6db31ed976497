/*
 * Checks how pasted training plans turn into dated sessions, from fixed examples and from randomly
 * written weeks. `written` sends a plan through `pastedSessions` and renders each session as one
 * short line, which the table compares as a whole list, so that a missing, extra or misplaced
 * session fails too. The random test works the other way round: it builds the text from known
 * dates and words and expects exactly those back.
 */
import { expect, test } from 'vitest'
import { workoutFault } from '../../src/editing/plan-edit/plan-form.ts'
import { hasTrainingTarget } from '../../src/training/workout/tree.ts'
import { sessionFacts } from '../../src/training/session/facts.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { datesFrom } from '../../src/training/load/training-weeks.ts'
import { seededRandom } from '../random.ts'
import { pastedSessions } from './pasted-sessions.ts'

/**
 * The day on which the plans are pasted. Weekdays count forward from it: Tuesday is five days
 * ahead, on 01-13, and Thursday is today.
 */
const THURSDAY = '2026-01-08'

/** 01-13 RUN 慢跑 8 公里 (8 km) */
const written = (plan: string) =>
  pastedSessions(`原样录进课表：\n${plan}`, THURSDAY).map(({ date, details }) => {
    // Distance is shown only where there is one, so a line without kilometres also proves that no
    // amount was read. 5×800m gives 5 × 800 = 4000 m and thus 4 km, but with a pace behind it the
    // words stay as they are and nothing is counted.
    const { km } = sessionFacts(details)
    return `${date.slice(5)} ${details.activityType} ${details.description ?? details.name}${km ? ` (${km} km)` : ''}`
  })

// Days of rest and days before THURSDAY are missing from the expected lists, and sessions are in
// order of date, whatever the order of the text. An empty list means that the layout is refused as
// a whole, as for tables with a column for each day.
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
  [
    'two weeks that are only numbered',
    '第一周\n周二 慢跑\n周四 休息\n第二周\n周二 节奏跑',
    ['01-13 RUN 慢跑', '01-20 RUN 节奏跑'],
  ],
  [
    'days that stand behind or between their sessions',
    '长距离 20km（周日）\n慢跑 8 公里 周二\n周三休 周四 4 组 800 米，周六早上慢跑',
    [
      '01-11 RUN 长距离 20km (20 km)',
      '01-13 RUN 慢跑 8 公里 (8 km)',
      '01-15 RUN 4 组 800 米',
      '01-17 RUN 早上慢跑',
    ],
  ],
  [
    'dates in many forms, in any order',
    '2026年1月20日 慢跑\n15号（周四）：力量\n1/14（三）休息\n周四（1.22）间歇，1.23（周五）慢跑\n今晚 核心\n10号线集合',
    [
      '01-08 STRENGTH 核心 10号线集合',
      '01-15 STRENGTH 力量',
      '01-20 RUN 慢跑',
      '01-22 RUN 间歇',
      '01-23 RUN 慢跑',
    ],
  ],
  [
    'words that look like days',
    `3月14日上海半马备赛
周五五分钟热身
周六一起跑 强度 7/10
周日日出跑，比周六慢一点
周一 慢跑，周二没休息好就停练
周三 休息
总里程 50 公里
周四 跑休，核心 30 分钟`,
    [
      '01-09 RUN 五分钟热身',
      '01-10 RUN 一起跑 强度 7/10',
      '01-11 RUN 日出跑，比周六慢一点',
      '01-12 RUN 慢跑，周二没休息好就停练',
      '01-15 RUN 跑休，核心 30 分钟',
      '03-14 RUN 上海半马备赛',
    ],
  ],
  [
    'lines without a day of their own',
    `本周训练安排（1.12-1.18）
1月13日 周二
慢跑 1000米
（5-6组，组间慢跑）
4.20-4.30
下周加量
注意：周六 体育场关闭
周四 休息
第3周（减量）
周日 力量`,
    [
      '01-13 RUN 慢跑 1000米 （5-6组，组间慢跑） 4.20-4.30 下周加量 注意：周六 体育场关闭',
      '01-25 STRENGTH 力量',
    ],
  ],
  [
    'a week with notes below it',
    '周二 慢跑\n长距离 20km 周六\n集合：周六 6:20; 我出差，周五回来\n天气：周二 小雨\n周日 休息\n教练：周一 慢跑',
    [
      '01-13 RUN 慢跑',
      '01-17 RUN 长距离 20km 集合：周六 6:20; 我出差，周五回来 天气：周二 小雨',
      '01-19 RUN 慢跑',
    ],
  ],
  ['lines that all name their day after a label', '时间：周二 休息\n时间：周六 长距离', ['01-17 RUN 长距离']],
  [
    'days that share their words',
    '今天、明天 慢跑\n后天，周六，力量\n1/13、1/15 慢跑 6km',
    [
      '01-08 RUN 慢跑',
      '01-09 RUN 慢跑',
      '01-10 STRENGTH 力量',
      '01-13 RUN 慢跑 6km (6 km)',
      '01-15 RUN 慢跑 6km (6 km)',
    ],
  ],
  [
    'a plan that began in September, for a race in July',
    '9月15日 慢跑\n1月13日 慢跑\n7月19日 半马',
    ['01-13 RUN 慢跑', '07-19 RUN 半马'],
  ],
  [
    'a row of dates',
    '1月13日慢跑，强度 3/12-15，1月14日休息，15号 20km\n1/16 休息，1/17 节奏跑 强度 7/10',
    ['01-13 RUN 慢跑，强度 3/12-15', '01-15 RUN 20km (20 km)', '01-17 RUN 节奏跑 强度 7/10'],
  ],
  [
    'a chat',
    '张教练 1月8日 21:03\n周一～周三 慢跑\n周四、六 力量',
    ['01-12 RUN 慢跑', '01-13 RUN 慢跑', '01-14 RUN 慢跑', '01-15 STRENGTH 力量', '01-17 STRENGTH 力量'],
  ],
  ['a table with a column for each day', '周一\t周二\t周三\n休息\t慢跑8km\t6×800m', []],
  ['such a table from a chat', '周一 周二 合计\n慢跑8km 10km 18km', []],
])(
  'from %s, only sessions that are understood as a whole get amounts, and all others keep their words',
  (_form, plan, sessions) => {
    expect(written(plan)).toEqual(sessions)
  },
)

test('a pasted session has no pace that nobody wrote, and can be saved in the form', () => {
  // The three lines take the three ways to build a workout: an open step for strength, a steady
  // distance, and repeats.
  const pasted = pastedSessions('录进课表：\n明天 力量\n后天 慢跑 8 公里\n周日 6×800m', THURSDAY)
  // Without this count, the loop would pass on an empty list.
  expect(pasted).toHaveLength(3)
  for (const { details } of pasted) {
    expect(details.paceRange).toBeUndefined()
    expect(hasTrainingTarget(details.trainTask)).toBe(false)
    expect(workoutFault(details.trainTask ?? null)).toBe('')
  }
})

/**
 * W stands for the weekday's character, and M and D for month and day. The last form has no
 * separator, so the words follow directly, as in 周二二十公里, where the second 二 belongs to the
 * distance.
 */
const FORMS = ['周W ', '星期W：', '【周W】', '- 礼拜W ', '周W']
const DATED_FORMS = ['M月D日（星期W）：', '周W（M.D）', 'M.D（周W）', '周W M/D ']
/**
 * These words contain what could pass for a day or date: 周一, 7/10 and 8.5. Each begins and ends
 * with a letter or digit, since marks at either end would be trimmed and the comparison would
 * fail.
 */
const PLANS = ['慢跑，比周一快', '节奏跑 强度 7/10', '二十公里', '8.5 公里 有氧', '晚7点 操场 6×800m']

test('however the days of a week are written, in lines or in a row, each session is on its own day with all its words', () => {
  // The fixed seed gives the same 300 weeks in each run, so a failure can be repeated.
  const { pick, whole, chance } = seededRandom(1)
  for (let week = 0; week < 300; week++) {
    const today = shiftDateKey(THURSDAY, whole(0, 400))
    // A week keeps to one list, so either all of its days have dates or none has.
    const forms = pick([FORMS, DATED_FORMS])
    const sessions: { date: string; words: string }[] = []
    // This heading moves the weekdays to next week, which matches the Monday that the loop starts
    // from.
    let text = '下周\n'
    for (const [weekday, date] of datesFrom(shiftDateKey(mondayOf(today), 7)).entries()) {
      if (chance(0.3)) continue
      // Numbers drop the leading zero: 2026-01-08 is written with 1 and 8.
      const [, month, day] = date.split('-').map(Number)
      const written = pick(forms).replace('M', `${month}`).replace('D', `${day}`)
      const words = pick(PLANS)
      // A comma or semicolon leaves the next day on the same line, so days must also be found in
      // the middle of a row.
      text += written.replace('W', '一二三四五六日'[weekday]!) + words + pick(['\n', '，', '；'])
      sessions.push({ date, words })
    }
    const found = pastedSessions(`录进课表：\n${text}`, today)
    expect(found.map(({ date, details }) => ({ date, words: details.description ?? details.name }))).toEqual(
      sessions,
    )
  }
})
