/*
 * Checks how a question about running on a given day is recognised, and what is then said of that
 * day. The days come from the plan of one world shared by all the tests, picked by what stands on
 * them, so no date is written down here. The last test goes through the whole talk instead of
 * single functions.
 */
import { expect, test } from 'vitest'
import { shiftDateKey } from '../../src/lib/time.ts'
import { glanceAt } from '../figures/glance.ts'
import { ahead, isHard } from '../figures/plan.ts'
import { createWorld } from '../index.ts'
import { sampleId } from '../people.ts'
import { asksToGo, tomorrowFigures, verdictOn } from './own-day.ts'
import { coachIsReady, talkWith } from '../../tests/support/coach.ts'

coachIsReady()

const world = createWorld()
const asked = (question: string, name: 'runner' | 'member' = 'runner', now = world.now()) =>
  glanceAt(world, sampleId[name], { question, now })

test('who asks whether to run hears of that very day, and nobody else does', () => {
  const questions = {
    '大姨妈第一天，今天的课怎么办': true,
    昨晚没睡好还跑不跑: true,
    明天呢: true,
    那明天还按计划跑吗: true,
    '今天有强度 上吗': true,
    '拉了一下 还能练速度吗': true,
    跑多久合适: false,
    '晚上九点孩子睡了才能跑 会不会睡不着': false,
    明天穿什么跑: false,
    长距离第二天腿酸能跑吗: false,
  }
  // Compared as one object, so a failure shows every misread question at once.
  const read = Object.keys(questions).map((question) => [question, asksToGo({ question })])
  expect(Object.fromEntries(read)).toEqual(questions)
})

test('what becomes of a day hangs on what stands on it, and on the sore knee', () => {
  const dues = ahead(asked(''))
  const days = dues.map(({ day }) => day)
  const { today } = asked('')
  // The date key goes into the question itself, so the verdict also depends on the day being read
  // from the text.
  const verdict = (day: string, leaves: 'nothing' | 'half') => verdictOn(asked(`${day} 还能跑吗`), leaves)
  // With a sore knee half is said of the whole week.
  const long = dues.find(({ day, session }) => day > today && session.isRun && session.km >= 16)!
  expect(verdict(long.day, 'half')).toContain(`${Math.round(long.session.km / 2)} 公里就回`)
  // Nobody makes up for today by running all of it.
  const eve = new Date(`${shiftDateKey(long.day, -1)}T04:00:00Z`)
  // At 04:00 UTC China has the same date, so 明天 is the day of the long run.
  expect(tomorrowFigures(asked('那明天补上吗', 'runner', eve)).run).toContain('最多跑一半')
  expect(tomorrowFigures(asked('那明天补上吗', 'member')).run).toContain('停练')
  const hard = dues.find(({ day, session }) => day > today && isHard(session) && session.km < 16)!
  expect(verdict(hard.day, 'half')).toContain('换成慢跑')
  // Needs a day without a session among the next seven; otherwise the question would begin with
  // "undefined".
  const free = [1, 2, 3, 4, 5, 6, 7]
    .map((count) => shiftDateKey(today, count))
    .find((day) => !days.includes(day))!
  expect(verdict(free, 'half')).toContain('没课')
  // A cold may be over by then, the knee isn't.
  const later = dues.find(({ day, session }) => day > shiftDateKey(today, 1) && session.isRun)!
  expect(verdict(later.day, 'nothing')).toContain('到那天缓过来了，也只慢跑一半')
})

test.each([
  ['明天宿舍断网吗', /看不到/],
  ['明天选修课点不点名', /看不到/],
  ['孙女今天叫爷爷了', /高兴/],
  ['明天呢', /明天/],
])('only what is asked of running is read off the plan or the records: %s', (question, said) => {
  expect(talkWith(world, 'runner', [question])[0]!.text).toMatch(said)
})
