/*
 * Checks that one session is worded consistently wherever it appears. Sessions generated by the
 * service, and workouts put together by hand, are turned into a plan entry and a planned session,
 * and from these the texts of the day, today's note, the row and the session's own page are
 * collected and compared with the expected ones. The generated sessions must match in all four
 * texts, the others only in those that their case lists.
 */
import { expect, test } from 'vitest'
import { sessionDetails } from '../../../service/runs/planned.ts'
import { sessionFor, type SessionKind } from '../../../service/runs/sessions.ts'
import { planAmount, planTitle } from '@/editing/plan-detail/plan-texts'
import type { TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { todayFigure } from '@/records/timeline/today-figure'
import { plannedSession } from '@/training/days/sessions'
import { planEntryFromSchedule } from '@/training/entries/plan-entries'
import { rowPaceText, type Quantity } from '@/training/quantities'
import { sessionLead } from './lead'

const DAY = '2026-12-23'
/**
 * An empty unit is dropped, so that no space is left behind the value.
 */
const drawn = ({ value, unit }: Quantity) => [value, unit].filter(Boolean).join(' ')

/**
 * The texts for a session: the day's large figure with its facts, today's note, the rows of weeks and calendar, and the
 * session's own page
 */
function wordingOf(details: TrainSetDetails) {
  // The details take the same way as a stored plan: first a schedule entry, then the session that
  // the views read.
  const session = plannedSession(planEntryFromSchedule({ id: 1, date: DAY, details }, DAY))
  const { figure, parts, facts, around } = sessionLead(session)
  const { note, ...today } = todayFigure(session.entry)
  // Today's figure comes from another function than the day's. Comparing them here checks in every
  // case of both tables that the two agree.
  expect(today).toEqual(figure)
  const { pace } = session.facts
  const amount = planAmount(details)!
  // Each text leaves out its empty pieces, so a session without a pace or a warm-up gets no stray
  // separators.
  return {
    day: [drawn(figure), parts, ...facts.map(({ label, value }) => `${label} ${drawn(value)}`), ...around]
      .filter(Boolean)
      .join('，'),
    today: note,
    row: [session.name, session.target, pace && rowPaceText(pace)].filter(Boolean).join(' · '),
    page: [planTitle(details), drawn(amount), amount.note].filter(Boolean).join('，'),
  }
}

/**
 * All generated sessions share this occasion, and the expected texts depend on it: the race's name
 * is the title of the race session, and its 21,097.5 metres appear as 21.1 公里.
 */
const occasion = { weekKm: 72, week: 1, threshold: 252, race: { name: '环湖半程马拉松', metres: 21_097.5 } }

// The whole distance includes a recovery after every repetition, the last one too: 5 × (1600 +
// 400) metres with 2.5 and 2 km around them make 14.5 公里. The repeats have no 全程, since they mix
// metres with minutes and seconds.
test.each<[SessionKind, ReturnType<typeof wordingOf>]>([
  [
    'recovery',
    {
      day: "7 公里，配速 慢于 5'25",
      today: '恢复跑 · 还没练',
      row: `恢复跑 · 7 公里 · 慢于 5'25" /公里`,
      page: '跑步 · 恢复跑，7 公里',
    },
  ],
  [
    'intervals',
    {
      day: "5×1600 米，每组配速 4'06–4'11，组间慢跑 400 米，全程 14.5 公里，热身 2.5 公里，放松 2 公里",
      today: '全程 14.5 公里 · 还没练',
      row: `5 × 1600 米 · 14.5 公里 · 4'06"–4'11" /公里`,
      page: '跑步 · 5 × 1600 米，14.5 公里，组间慢跑 400 米',
    },
  ],
  [
    'repeats',
    {
      day: "10×400 米，每组配速 3'36–3'40，组间恢复 90 秒，热身 15 分钟，放松 10 分钟",
      today: '还没练',
      row: `10 × 400 米 · 3'36"–3'40" /公里`,
      page: '跑步 · 10 × 400 米，10×400 米，组间恢复 90 秒',
    },
  ],
  [
    'activation',
    {
      day: "4×200 米，每组配速 3'43–3'47，组间慢跑 200 米，全程 5 公里，热身 3 公里，放松 400 米",
      today: '赛前激活 · 全程 5 公里 · 还没练',
      row: `赛前激活 · 4 × 200 米 · 3'43"–3'47" /公里`,
      page: '跑步 · 赛前激活，4×200 米，5 公里 · 组间慢跑 200 米',
    },
  ],
  [
    'strides',
    {
      day: "11.2 公里，配速 5'15–5'25",
      today: '有氧跑 + 6 × 100 米 · 还没练',
      row: `有氧跑 + 6 × 100 米 · 11.2 公里 · 5'15"–5'25" /公里`,
      page: '跑步 · 有氧跑 + 6 × 100 米，11.2 公里',
    },
  ],
  [
    'tempo',
    {
      day: "7 公里，配速 4'14–4'19，全程 11 公里，热身 2 公里，放松 2 公里",
      today: '节奏跑 7 公里 · 全程 11 公里 · 还没练',
      row: `节奏跑 7 公里 · 11 公里 · 4'14"–4'19" /公里`,
      page: '跑步 · 节奏跑 7 公里，11 公里',
    },
  ],
  [
    'race',
    {
      day: "21.1 公里，配速 4'15–4'20",
      today: '比赛 · 环湖半程马拉松 · 还没练',
      row: `环湖半程马拉松 · 21.1 公里 · 4'15"–4'20" /公里`,
      page: '跑步 · 环湖半程马拉松，21.1 公里',
    },
  ],
  [
    'strength',
    {
      day: '13 组，动作 4 个，时长 40 分钟',
      today: '臀腿稳定 · 时长 40 分钟 · 还没练',
      row: '臀腿稳定 · 13 组',
      page: '力量训练 · 臀腿稳定，13 组，4 个动作 · 40 分钟',
    },
  ],
])(
  'a session of the kind “%s” has the right texts for its day, for rows and for its own page',
  (kind, wording) => {
    // `toEqual` compares all four texts, so a change of wording in any one place fails here.
    expect(wordingOf(sessionDetails(sessionFor(kind, occasion), occasion.threshold, 7))).toEqual(wording)
  },
)

/**
 * Only the fields that a case needs are filled in, hence the cast. The name matters: a step called
 * 恢复 is worded as the recovery, while one called 慢跑 stays a part of the repetition.
 */
const metres = (value: number, name = '训练') =>
  ({ name, targetValue: { value, unit: 'M' } }) as TrainTaskNode
/**
 * An ISO 8601 duration: 15 becomes PT15M.
 */
const minutes = (count: number, name = '训练') =>
  ({ name, targetValue: { duration: `PT${count}M` } }) as TrainTaskNode

// Nested repetitions multiply: 2 × 3 gives 6 × 3 分钟. Different ones add up to sets: 3 + 4 gives 7
// 组. A whole is expected only where all steps share one measure, such as 15 + 8 × (1 + 2) = 39
// minutes.
test.each<[string, TrainTaskNode, object]>([
  [
    '快慢交替',
    { repeatance: 8, children: [metres(400), metres(200, '慢跑')] },
    {
      day: '8 组，8 × (400 米 + 200 米)，全程 4.8 公里',
      page: '跑步 · 快慢交替，8 组，8 × (400 米 + 200 米) · 4.8 公里',
    },
  ],
  [
    '上坡',
    { children: [minutes(15, '热身'), { repeatance: 8, children: [minutes(1), minutes(2, '恢复')] }] },
    { day: '8×1 分钟，组间恢复 2 分钟，全程 39 分钟，热身 15 分钟', row: '上坡 · 8 × 1 分钟' },
  ],
  [
    '混合间歇',
    {
      children: [
        metres(2000, '热身'),
        { repeatance: 3, children: [metres(1000), minutes(2, '恢复')] },
        { repeatance: 4, children: [metres(200), minutes(2, '恢复')] },
      ],
    },
    {
      day: '7 组，3 × 1000 米 + 4 × 200 米，组间恢复 2 分钟，热身 2 公里',
      row: '混合间歇 · 3 × 1000 米 + 4 × 200 米',
      page: '跑步 · 混合间歇，7 组，3 × 1000 米 + 4 × 200 米 · 组间恢复 2 分钟',
    },
  ],
  [
    '金字塔',
    {
      children: [400, 800, 1200, 800, 400].map((value) => ({
        repeatance: 1,
        children: [metres(value), metres(200, '恢复')],
      })),
    },
    { row: '金字塔 · 400 + 800 + 1200 + 800 + 400 米' },
  ],
  [
    '两大组',
    {
      repeatance: 2,
      children: [{ repeatance: 3, children: [minutes(3), minutes(1, '恢复')] }, minutes(4, '组间休息')],
    },
    { row: '两大组 · 6 × 3 分钟' },
  ],
  ['慢跑', minutes(90), { day: '1 小时 30 分钟', row: '慢跑 · 1 小时 30 分钟' }],
])(
  'the workout “%s”, which a runner put together, is described by its repetitions or else by its length',
  (name, trainTask, wording) => {
    // `toMatchObject` ignores the texts that a case doesn't list.
    expect(wordingOf({ activityType: 'RUN', name, trainTask })).toMatchObject(wording)
  },
)
