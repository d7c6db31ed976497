import { expect, test } from 'vitest'
import { shiftDateKey } from '../../../../src/lib/time.ts'
import { glanceAt } from '../../../figures/glance.ts'
import { type Due, inWords, isHard, wholeAhead } from '../../../figures/plan.ts'
import { dayText, spaced } from '../../../figures/words.ts'
import { createWorld } from '../../../index.ts'
import { sampleId } from '../../../people.ts'
import { told } from '../index.ts'

const world = createWorld()
const now = glanceAt(world, sampleId.runner)
const planned = wholeAhead(now).filter(({ session }) => !session.isRace)
const longRuns = planned.filter(({ session }) => session.name.startsWith('长距离'))
const dayOf = ({ day }: Due) => spaced(dayText(day, now.today))

const answer = (teller: string, question: string, said: string | null = null) =>
  told(glanceAt(world, sampleId.runner, { question, said }), teller)!.join('\n\n')

test('再下一个 goes on from the one that he named last, until the plan ends', () => {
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
