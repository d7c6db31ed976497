/*
 * Checks how everyday questions are read from their wording, with sample people of a freshly
 * created world. The first test runs each question through all situations and looks at which names
 * hold, then at the figures worked out for a way from one distance to another. The second gives a
 * follow-up question two possible answers and looks at which one is picked, if any.
 */
import { expect, test } from 'vitest'
import { createWorld } from '../../index.ts'
import { sampleId } from '../../people.ts'
import { glanceAt } from '../../figures/glance.ts'
import { answerMeasured, everydaySituations, wayFigures } from './everyday.ts'
import { plain } from './plain.ts'

test('what a question measures decides its answer: degrees, money, weeks, a child’s age, the air', () => {
  const world = createWorld()
  // The names listed must all hold, but others may hold as well without failing; what must not
  // hold is checked one by one further down.
  const holds = {
    明早零下五度穿啥: ['freezing'],
    十几度穿外套吗: ['mild'],
    深圳冬天穿短袖跑行吗: ['mild', 'asksShort', 'asksMay'],
    '我在东北 零下二十': ['tooCold'],
    一个月想瘦20斤: ['losesTooFast'],
    '5到10度怎么穿': ['mild', 'asksHow'],
    三百块买啥跑鞋: ['under450', 'asksWhat'],
    我170斤买啥跑鞋: ['asksWhat'],
    两个月能跑5公里吗: ['soonEnough', 'fromFiveKm', 'asksMay'],
    一个月能跑半马吗: ['tooSoon', 'asksMay'],
    一周三次多久能跑5公里: ['thrice', 'fromFiveKm', 'asksHowMuch'],
    '一周三次太多了 两次行不': ['twice'],
    '8岁能跑3公里吗': ['namesAge', 'tooFarForAge', 'asksMay'],
    'pm2.5 180能跑不': ['airBad'],
    '零下8度 户外还是跑步机': ['freezing', 'inOrOut'],
    '刚喝了两瓶 现在想去跑': ['wantsNow'],
    '中午就吃了个苹果 晚上能跑吗': ['ateLongAgo', 'asksMay'],
    儿子16岁能跑半马吗: ['oldEnoughForHalf'],
    快五十了恢复慢一周跑几次合适: ['asksDaysAWeek'],
    '早上量的150/95': ['pressureRaised'],
    一天喝两杯啤酒影响训练不: ['oftener'],
    '想减十斤 跑步管用不': ['asksUse'],
  }
  const read = (question: string) =>
    Object.entries(everydaySituations).flatMap(([name, test]) =>
      test(glanceAt(world, sampleId.newcomer, { question: plain(question) })) ? name : [],
    )
  // A number alone may be money, kilometres or the air: only the script that is asked knows which.
  const missing = Object.entries(holds).flatMap(([question, names]) =>
    names.filter((name) => !read(question).includes(name)).map((name) => `${question} ${name}`),
  )
  // Comparing a list instead of a flag makes a failure show each question with the name it lacks.
  expect(missing).toEqual([])
  // Near neighbours of the questions above, where a small change has to tip the reading: 150/95
  // counts as pressureRaised and 165/95 doesn't, 20斤 in one month is losesTooFast and 十斤 in three
  // is not.
  expect(read('快五十了一周跑几次快的')).not.toContain('asksDaysAWeek')
  expect(read('早上量的165/95')).not.toContain('pressureRaised')
  expect(read('三个月想瘦十斤')).not.toContain('losesTooFast')
  expect(read('我170斤买啥跑鞋')).not.toContain('under250')
  expect(read('一周三次多久能跑5公里')).not.toContain('tooSoon')
  expect(read('今晚喝了两瓶 明早还跑吗')).not.toContain('wantsNow')
  const way = wayFigures(glanceAt(world, sampleId.newcomer, { question: '从5公里到半马要多久' }))
  expect(way).toMatchObject({ from: '5 公里', to: '半马', needed: '6 个月' })
})

test('a thing named after an answer about things is judged by the same answer, another matter is not', () => {
  const world = createWorld()
  const answers = [{ say: ['{told.food-eve}'] }, { say: ['吃平时吃惯的。'] }]
  const after = (question: string) => answerMeasured(glanceAt(world, sampleId.runner, { question }), answers)
  // Compared by identity: the very object from the list has to come back, not a copy of it.
  expect(after('那寿司呢')).toBe(answers[0])
  // Food is named in two of these too, but 会胖吗 asks about weight and 还是 asks to choose, so neither
  // may get the answer about what to eat.
  for (const other of ['吃了面会胖吗', '那几点睡呢', '寿司还是面']) expect(after(other)).toBeUndefined()
})
