import { expect, test } from 'vitest'
import { coachIsReady } from '../../tests/support/coach-ready.ts'
import { createWorld } from '../index.ts'
import { sampleId } from '../people.ts'
import { newConversation } from './conversation.ts'
import { exchangeFor, recordOfReply } from './exchange.ts'
import { limitSaid } from './reading/limit-said.ts'
import { partSaid } from './reading/part-said.ts'

coachIsReady()

const world = createWorld()

/** The first sentence of each answer */
function talk(...questions: string[]): string[] {
  const conversation = newConversation(world, sampleId.newcomer, { mayRead: true })
  return questions.map((content, place) => {
    const message = {
      id: `asked-${place}`,
      role: 'USER' as const,
      content,
      createdAt: world.now().toISOString(),
    }
    const exchange = exchangeFor(world, conversation, { message })
    conversation.messages.push(message, recordOfReply(world, exchange, message.createdAt))
    return exchange.text.split('\n')[0]!
  })
}

test('what goes on is of what was talked of, even before the last answer, and no answer is given twice', () => {
  const [, , days] = talk('跑完第二天大腿酸得下不了楼', '泡热水澡有用吗', '要酸几天啊')
  expect(days).toMatch(/三四天/)

  const [smog, home] = talk('外面雾霾 戴口罩跑行吗', '那在家练点啥')
  expect(home).not.toBe(smog)
  expect(home).toMatch(/深蹲/)

  const [first, , again] = talk('早上空腹跑行不行', '跑多久以内没事', '那长距离那天呢')
  expect(again).not.toBe(first)
  expect(again).toMatch(/要吃/)
})

test('whoever collapsed is still the matter when he wants to drive home', () => {
  expect(talk('有个队员跑完晕倒了', '醒了 说没事 想自己开车回去')[1]).toMatch(/急诊|120/)
})

test('of his own words he says again only the part that speaks of what is asked', () => {
  const said = ['一周一次最稳，恢复得快可以两次，中间隔三天。\n\n心肺跟得上，肌腱补得慢。']
  expect(partSaid(said, '两次行不行')).toBe('恢复得快可以两次，中间隔三天。')
  expect(partSaid(said, '那游泳呢')).toBeNull()
})

test.each([
  ['跑两小时带两支，一个半小时以内不用。', '就跑一个小时', '一个半小时以内不用。'],
  ['跑两小时带两支，一个半小时以内不用。', '我跑三个小时', null],
  ['零下十度以内慢跑没问题，再冷就换室内。', '零下八度呢', '零下十度以内慢跑没问题。'],
  ['停了一个月以上，从平时的一半起步。', '停了两个月', '停了一个月以上，从平时的一半起步。'],
])('%s holds for %s: %s', (said, text, part) => {
  expect(limitSaid([said], text)).toBe(part)
})
