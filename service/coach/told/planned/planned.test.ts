/*
 * Puts Chinese questions to the tellers for a sample runner and holds the answers against the plan
 * itself, so that the expected days and sessions are computed rather than written out. The plan is
 * read once, from a glance without a question; later glances carry the questions on the same
 * world. A follow-up passes the earlier answer back as `said`, from which words such as 那次 and
 * 再下一个 take their meaning.
 */
import { expect, test } from 'vitest'
import { shiftDateKey } from '../../../../src/lib/time.ts'
import { glanceAt } from '../../../figures/glance.ts'
import { type Due, inWords, isHard, wholeAhead } from '../../../figures/plan.ts'
import { dayText, spaced } from '../../../figures/words.ts'
import { createWorld } from '../../../index.ts'
import { sampleId } from '../../../people.ts'
import { told } from '../index.ts'
import { sessionFigures } from './asked-next.ts'

const world = createWorld()
const now = glanceAt(world, sampleId.runner)
const planned = wholeAhead(now).filter(({ session }) => !session.isRace)
const longRuns = planned.filter(({ session }) => session.name.startsWith('长距离'))
const dayOf = ({ day }: Due) => spaced(dayText(day, now.today))

/**
 * Paragraphs are joined by a blank line, which the last test relies on. A null from the teller
 * makes `join` throw, so a missing answer fails at once.
 */
const answer = (teller: string, question: string, said: string | null = null) =>
  told(glanceAt(world, sampleId.runner, { question, said }), teller)!.join('\n\n')

test('再下一个 goes on from the one that he named last, until the plan ends', () => {
  // `said` names the run that the coming pass checks, so the answer on pace must not replace it.
  // The last pass asks once more after the final run, hence the closing 没有长距离了.
  let said = answer('planned-next', '下次长距离是哪天')
  for (const due of longRuns) {
    expect(said.split('。')[0]).toContain(dayOf(due))
    expect(answer('planned-pace', '那次跑多快', said)).toContain(spaced(inWords(due.session)))
    said = answer('planned-next', '再下一个长距离呢', said)
  }
  expect(said).toContain('没有长距离了')
})

test('of the whole plan it counts what was asked for, by kind, length, stretch and what is left out', () => {
  const far = longRuns.filter(({ session }) => session.km >= 30)
  expect(answer('planned-count', '赛前还有几个30公里以上的')).toContain(`${far.length} 次 30 公里以上`)
  const hard = planned.filter(({ session }) => isHard(session))
  expect(answer('planned-count', '课表里还有几次强度课')).toContain(`${hard.length} 次强度课`)
  const [first, second] = longRuns as [Due, Due]
  // 到 with a day reaches from today through that day itself, so the second long run counts too.
  const excepted = answer('planned-count', `到${second.day}有几次长距离`)
  expect(excepted).toContain(`2 次长距离`)
  expect(excepted).toContain(dayOf(first))
  expect(answer('planned-count', '计划里有没有游泳')).toMatch(/^没有/)
})

test('all that is asked of a day stands in the first sentence', () => {
  const { day, session } = longRuns[1]!
  const [first = ''] = answer('planned', `${day}跑什么 配速多少 要多久`).split('。')
  expect(first).toContain(spaced(inWords(session)))
  expect(first).toMatch(/配速 \d:\d\d/)
  expect(first).toMatch(/大约 \d 小时/)
  const before = shiftDateKey(day, -1)
  const isFree = planned.every((due) => due.day !== before)
  expect(answer('planned-rest', `${before}休息吗`)).toContain(isFree ? '没有课' : '有课')
})

test('what is asked next is of the session that he has just named, also where it came second', () => {
  // Without repetitions and a warm-up the questions on rest and warm-up would have no such session
  // to name; hills are told by effort, not pace.
  const { day, session } = planned.find(
    (due) => due.session.facts.reps && due.session.facts.warmup && !due.session.name.includes('坡'),
  )!
  // The first sentence names no day, so the session has to be found further on in the text.
  const said = `先歇着。\n\n下一堂是${spaced(dayText(day, now.today))}的 ${spaced(inWords(session))}。`
  const next = sessionFigures(glanceAt(world, sampleId.runner, { said }))
  for (const side of ['pace', 'warmup', 'rest', 'time', 'why', 'supplies'])
    expect(next[side]).toContain(spaced(inWords(session)))
  // Who has no plan gets what holds for everybody.
  expect(sessionFigures(glanceAt(world, sampleId.newcomer)).pace).toContain('能整句说话')
})

test('who has nothing planned hears that first, and who mustn’t run that the team’s session isn’t for them', () => {
  const first = (name: keyof typeof sampleId, teller: string, question: string) =>
    told(glanceAt(world, sampleId[name], { question }), teller)![0]
  expect(first('newcomer', 'planned', '我的计划是啥样的')).toMatch(/^你还没有课表/)
  expect(first('newcomer', 'planned-next', '我第一次课是哪天')).toMatch(/^你还没有课表/)
  expect(first('member', 'planned-next', '我下一节课是啥')).toMatch(/^你还没有课表.*停练/)
  expect(first('member', 'planned-count', '下周还有几次课')).toMatch(/^下周没有排课.*停练/)
})

test('a race that was run is no session to come, and the last that is planned needn’t be the last before the race', () => {
  const month = Number(now.today.slice(5, 7))
  const asked = `我${month > 1 ? month - 1 : 12}月那场马拉松配速多少`
  expect(told(glanceAt(world, sampleId.runner, { question: asked }), 'planned-pace')).toBeNull()
  // The dot stops at a line break, so 课表只排到 must open the second paragraph.
  expect(answer('planned-next', '最后一次长距离是哪天')).toMatch(/^排好的里面，最后一次.*\n\n课表只排到/)
})
