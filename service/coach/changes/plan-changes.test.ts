/*
 * Puts Chinese requests to the coach and checks which plan days he drafts, what he says about
 * them, and that mere remarks or questions draft nothing. Most cases take the whole path: the text
 * goes through a conversation, the `changeMyPlan` call yields a draft id, and the stored draft is
 * rendered as card lines. The figures and the warning about neighbouring days are checked more
 * directly, on a glance whose action is given. The expected distances depend on the sample
 * runner's calendar and on the fixed Monday, so a change to either shifts many of them at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readDayChanges } from '../../../src/coach/cards/plan/day-changes.ts'
import { sessionsText } from '../../../src/coach/cards/plan/draft-session.ts'
import { tweakQuestion } from '../../../src/plans/session/tweak.ts'
import { startConversation } from '../../../tests/support/coach.ts'
import type { CoachContextRef } from '../../../src/lib/api/coach.ts'
import { injuriesOf, removeInjury } from '../../body/injuries.ts'
import type { WishAction } from '../../figures/parsed-question.ts'
import { glanceAt } from '../../figures/glance.ts'
import { sampleId } from '../../people.ts'
import { refreshChanges } from '../../plans/calendar-days.ts'
import { planDraftOf } from '../../plans/draft.ts'
import { diaryOf } from '../../training/diary.ts'
import { planSession } from '../../training/sessions.ts'
import { createWorld } from '../../world.ts'
import { newConversation } from '../conversation.ts'
import { readQuestion } from '../parsing/read.ts'
import { wishIn } from '../parsing/wish.ts'
import { addEarlierExchange } from '../talk/earlier.ts'
import { changeFigures, changeSituations } from './figures.ts'
import { planChanges } from './plan-changes.ts'

/** A Monday: the runner's week has repetitions on Wednesday, hills on Friday and 28 km on Sunday. */
const today = '2026-12-28'
// Without fake timers, this replaces only the date, and real timers keep running. Words such as 周三
// and 明天 are resolved against it: 周三 becomes 2026-12-30.
beforeEach(() => void vi.setSystemTime(`${today}T12:00:00+08:00`))
afterEach(() => void vi.useRealTimers())

/**
 * Shared by the cases that pass no world. A test that plans a session or edits an injury needs a
 * world of its own, or later cases would start from a different calendar.
 */
const world = createWorld()
// An open injury would ease the runs through `adjustedSession`, and the cards would no longer show
// the amounts asked for. `hurt` keeps it for that purpose.
removeInjury(
  world,
  injuriesOf(world, sampleId.runner).find(({ status }) => status !== 'RECOVERED')!,
)
const hurt = createWorld()

/**
 * The action is forced through `does` and replaces the wish that `readQuestion` found, so these
 * tests don't depend on the verb being recognized.
 */
function glanceOf(does: WishAction, question: string, from = world) {
  const asked = readQuestion(question, { today })
  return glanceAt(from, sampleId.runner, { parsed: { ...asked, wish: wishIn(asked.text, today, [does]) } })
}

/** Each changed day as the coach's card shows it, before and after; empty if he drafts no change */
function cardOf(question: string, from = world, contextRef: CoachContextRef | null = null): string[] {
  const conversation = newConversation(from, sampleId.runner, { mayRead: true, contextRef })
  const { steps } = addEarlierExchange(from, conversation, { at: from.now().getTime(), question })
  const card = steps.flatMap(({ calls }) => calls).find(({ name }) => name === 'changeMyPlan')
  // Without a `changeMyPlan` call there is no draft, and the list of changes falls back to empty.
  // Cases that expect `[]` rely on this.
  const draft = card && planDraftOf(from, sampleId.runner, JSON.parse(card.result).generatedPlanId)
  const changes = draft?.changes?.days ?? []
  const days = refreshChanges(diaryOf(from, sampleId.runner), changes).map(({ date, before, after }) => ({
    date,
    before: { sessions: before },
    sessions: after,
  }))
  return (readDayChanges({ days })?.days ?? []).map(
    (day) => `${day.name} ${sessionsText(day.before)} → ${sessionsText(day.after)}`,
  )
}

// The 10% case shows the rounding. The week's runs total 75 km, so 7.5 must go, and only the four
// without repeats (50 km) give way, shortest first: 6.5 → 5.5, 6.5 → 5.5, 9 → 7.5. That leaves 4
// km for the long run, 28 → 24. When 周四周五 both move back a day, Friday's session has to move
// first, or Thursday's would land on an occupied day.
test.each<[question: string, days: string[]]>([
  [
    '周三的课挪到周四',
    [
      '周三 4 × 2500 米（共 15.1 公里） → 恢复跑 6.5 公里',
      '周四 恢复跑 6.5 公里 → 4 × 2500 米（共 15.1 公里）',
    ],
  ],
  ['把长距离换一天', ['周六 休息 → 长距离 28 公里', '周日 长距离 28 公里 → 休息']],
  [
    '周四周五的课都往后推一天',
    [
      '周四 恢复跑 6.5 公里 → 休息',
      '周五 上坡 7 × 300 米（共 9.9 公里） → 恢复跑 6.5 公里',
      '周六 休息 → 上坡 7 × 300 米（共 9.9 公里）',
    ],
  ],
  ['长距离挪到周六，减到 20 公里', ['周六 休息 → 长距离 20 公里', '周日 长距离 28 公里 → 休息']],
  [
    '周三和周五对调',
    [
      '周三 4 × 2500 米（共 15.1 公里） → 上坡 7 × 300 米（共 9.9 公里）',
      '周五 上坡 7 × 300 米（共 9.9 公里） → 4 × 2500 米（共 15.1 公里）',
    ],
  ],
  [
    '把下周日的长距离挪到明天',
    [
      '周二 有氧跑 + 6 × 100 米（共 9 公里） → 长距离 30 公里',
      '周日 长距离 30 公里 → 有氧跑 + 6 × 100 米（共 9 公里）',
    ],
  ],
  ['少跑两组', ['周三 4 × 2500 米（共 15.1 公里） → 2 × 2500 米（共 9.7 公里）']],
  [
    '关键课配速放慢5秒',
    ['周三 4 × 2500 米（共 15.1 公里 · 4:08–4:14/公里） → 4 × 2500 米（共 15.1 公里 · 4:13–4:19/公里）'],
  ],
  ['长距离配速改成5分半', ['周日 长距离 28 公里 · 4:49–5:16/公里 → 长距离 28 公里 · 5:30/公里']],
  ['周三的课太难了', ['周三 4 × 2500 米（共 15.1 公里） → 3 × 2500 米（共 12.4 公里）']],
  ['周三换成骑车一小时', ['周三 4 × 2500 米（共 15.1 公里） → 骑行 60 分钟（共 1 小时）']],
  ['周三换成 800 米的', ['周三 4 × 2500 米（共 15.1 公里） → 4 × 800 米（共 9.3 公里）']],
  ['周三换成什么好', []],
  ['强度课换成慢跑', ['周三 4 × 2500 米（共 15.1 公里） → 有氧跑 9 公里']],
  ['换成慢跑', ['周三 4 × 2500 米（共 15.1 公里） → 有氧跑 9 公里']],
  ['长距离换成间歇', ['周日 长距离 28 公里 → 5 × 1000 米（共 11.5 公里）']],
  ['换成骑车', ['周一 恢复跑 6.5 公里 · 下肢力量 15 组 → 骑行 45 分钟 · 下肢力量 15 组']],
  [
    tweakQuestion(null, '本周跑量降 10%'),
    [
      '周一 恢复跑 6.5 公里 · 下肢力量 15 组 → 恢复跑 5.5 公里 · 下肢力量 15 组',
      '周二 有氧跑 + 6 × 100 米（共 9 公里） → 有氧跑 + 6 × 100 米（共 7.5 公里）',
      '周四 恢复跑 6.5 公里 → 恢复跑 5.5 公里',
      '周日 长距离 28 公里 → 长距离 24 公里',
    ],
  ],
  [
    tweakQuestion(null, '这周改为恢复周'),
    [
      '周三 4 × 2500 米（共 15.1 公里） → 有氧跑 11 公里',
      '周五 上坡 7 × 300 米（共 9.9 公里） → 有氧跑 7 公里',
      '周日 长距离 28 公里 → 有氧跑 22 公里',
    ],
  ],
])('after “%s”, the coach drafts exactly the requested changes, if any', (question, days) =>
  expect(cardOf(question)).toEqual(days),
)

// Two runs share Wednesday here. Moving takes both along, while replacing puts the new session in
// place of the hard one and drops the other.
test.each([
  [
    '把周三的课挪到周五',
    [
      '周三 4 × 2500 米（共 15.1 公里） · 陪跑 5 公里 → 上坡 7 × 300 米（共 9.9 公里）',
      '周五 上坡 7 × 300 米（共 9.9 公里） → 陪跑 5 公里 · 4 × 2500 米（共 15.1 公里）',
    ],
  ],
  ['把周三的课改成 6 公里轻松跑', ['周三 4 × 2500 米（共 15.1 公里） · 陪跑 5 公里 → 轻松跑 6 公里']],
])('“%s” also means the runner’s own run of that day', (question, days) => {
  const own = createWorld()
  removeInjury(
    own,
    injuriesOf(own, sampleId.runner).find(({ status }) => status !== 'RECOVERED')!,
  )
  const trainTask = { targetType: 'DISTANCE', targetValue: { value: 5, unit: 'KM' } }
  const details = { activityType: 'RUN', name: '陪跑', trainTask }
  planSession(diaryOf(own, sampleId.runner), { date: '2026-12-30', details })
  expect(cardOf(question, own)).toEqual(days)
})

// The injury eases the 28 km run to 17. Asked for 20, the runner gets 17 and the reason; asked for
// 5, the eased run shrinks by 12 more and no reason is due. The full stop right after 公里 in the
// expected text proves that none follows.
test.each([
  ['in that week', '长距离减到 20 公里', '改成有氧跑 17 公里，因为右膝还没好'],
  ['if a shorter one was wanted', '长距离减到 5 公里', '改成有氧跑 5 公里。'],
  ['if it is as short as wanted', '把周三的课减到 10 公里', '改成有氧跑 9.7 公里。'],
  ['once it should be better', '下周日的长距离减到 20 公里', '改成长距离 20 公里。'],
])('a runner with a sore knee hears why a run becomes even shorter, but not %s', (_, question, said) =>
  expect(startConversation(createWorld(), 'runner')(question)).toContain(said),
)

// The date supplies the week and the words pick the session: both long-run cases refer to a
// Wednesday, yet Sunday's run changes, 28 km in one week and 30 in the next.
test.each([
  ['长距离减到 20 公里', '2026-12-30', '周日 长距离 28 公里 → 长距离 20 公里'],
  ['长距离减到 20 公里', '2027-01-06', '周日 长距离 30 公里 → 长距离 20 公里'],
  ['少跑两组', '2026-12-30', '周三 4 × 2500 米（共 15.1 公里） → 2 × 2500 米（共 9.7 公里）'],
  ['恢复跑减到 5 公里', '2026-12-31', '周四 恢复跑 6.5 公里 → 恢复跑 5 公里'],
])(
  '“%s”, asked about the session on %s, changes the session that it names in that week',
  (wish, planDate, day) =>
    expect(cardOf(tweakQuestion(null, wish), world, { kind: 'PLAN_SESSION', planDate })).toEqual([day]),
)

test('a runner with a sore knee gets the same easy run however they ask for less, unless they name a shorter one, and can’t swap a run for repetitions', () => {
  const [tuesday, wednesday, friday] = cardOf(tweakQuestion(null, '这周改为恢复周'), hurt)
  expect(tuesday).toBe('周二 有氧跑 + 6 × 100 米（共 9 公里） → 有氧跑 9 公里')
  expect(wednesday).toBe('周三 4 × 2500 米（共 15.1 公里） → 有氧跑 11 公里')
  for (const question of ['周三的课太难了', '周三少跑两组'])
    expect(cardOf(question, hurt)).toEqual([wednesday])
  expect(cardOf('周五的课太难了', hurt)).toEqual([friday])
  expect(cardOf('周日长距离改成 5 公里', hurt)).toEqual(['周日 长距离 28 公里 → 有氧跑 5 公里'])
  // The repetitions would have to be eased, and Thursday's recovery run isn't hard, so `replace`
  // skips the day.
  expect(cardOf('周四换成 6 × 800 米', hurt)).toEqual([])
})

test.each([
  '别把周日长跑删了',
  '明天不加班了',
  '谁把我周三的课删了',
  '跑友说把间歇都换成慢跑，对吗',
  '春马是不是取消了',
  '我闺蜜报了3月7号的半马',
  '我队友春马目标改成3小时20',
  '如果我把目标改成3小时，来得及吗',
  '早上没吃饭能跑30公里吗',
  '把昵称改成小李',
])('“%s” asks for no change to the plan or the goals, so nothing is drafted or saved', (question) => {
  // Covers words for drafts as well as for goals, so a saved goal fails the case just as a drafted
  // plan does.
  const shown = /changeMyPlan|draft|generate|propose|TrainingGoal/
  expect(startConversation(createWorld(), 'runner')(question)).not.toMatch(shown)
})

test('the coach knows a changed session’s new pace, and the distance before and after a change', () => {
  const long = glanceOf('less', '长距离改成 20 公里，配速 6:00')
  expect(planChanges(long)).toMatchObject([{ after: [{ name: '长距离', paceRange: '6:00-6:00' }] }])
  expect(changeFigures(long)).toMatchObject({ before: '28', after: '20', now: '长距离 20 公里' })
  expect(changeFigures(glanceOf('more', '周二加 3 公里'))).toMatchObject({ before: '9', after: '12' })
  // `before` counts all the runs in question, including the two that stay as they are. The changed
  // days go from 50 to 42.5 km, hence 75 + 42.5 − 50 = 67.5.
  expect(changeFigures(glanceOf('less', '本周跑量降 10%'))).toMatchObject({ before: '75', after: '67.5' })
})

test('the coach notices when a change puts two hard or two long sessions on neighbouring days', () => {
  const isSaid = (does: WishAction, question: string) =>
    changeSituations.movesBesideHard(glanceOf(does, question))
  expect(isSaid('move', '周三的课挪到周四')).toBe(true)
  expect(isSaid('swap', '周四和周三对调')).toBe(true)
  // Wednesday is judged by what it holds after the change. Judged by the old plan, the repetitions
  // would count as their own neighbour.
  expect(isSaid('move', '周三的课挪到周二')).toBe(false)
  expect(isSaid('move', '长跑改到下周六')).toBe(true)
  expect(isSaid('move', '长跑改到周六')).toBe(false)
})

test('a runner who mustn’t run can’t swap a session for an easy run or move one to an earlier day, but can put one off or swim instead', () => {
  const own = createWorld()
  injuriesOf(own, sampleId.runner).find(({ status }) => status !== 'RECOVERED')!.status = 'STOPPED'
  const changed = (question: string) => cardOf(question, own).length
  // A new run has no earlier date to compare with, so `asksToRun` counts it as earlier and the
  // whole change is dropped.
  expect(changed('周五换成慢跑 5 公里')).toBe(0)
  expect(changed('周五的课挪到周二')).toBe(0)
  // Two days change, since Friday is emptied and Saturday filled. The same run on a later date
  // passes `asksToRun`.
  expect(changed('周五的课挪到周六')).toBe(2)
  expect(changed('周五换成游泳')).toBe(1)
})
