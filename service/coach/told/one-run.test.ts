import { expect, test } from 'vitest'
import { coachIsReady } from '../../../tests/support/coach-ready.ts'
import { createWorld } from '../../index.ts'
import { sampleId, type SampleName } from '../../people.ts'
import { newConversation } from '../conversation.ts'
import { exchangeFor, recordOfReply, recordsOfStep } from '../exchange.ts'

coachIsReady()

const world = createWorld()

/** What he begins with, question after question of one talk */
function firstSentences(name: SampleName, questions: readonly string[]): string[] {
  const conversation = newConversation(world, sampleId[name], { mayRead: true })
  return questions.map((content, place) => {
    const createdAt = world.now().toISOString()
    const message = { id: `asked-${place}`, role: 'USER', content, createdAt } as const
    const exchange = exchangeFor(world, conversation, { message })
    conversation.messages.push(
      message,
      ...exchange.steps.flatMap((step) => recordsOfStep(world, step, createdAt)),
      recordOfReply(world, exchange, createdAt),
    )
    return exchange.text.split('\n')[0]!
  })
}

test('the run that is talked of stays known, and each question about it is answered first', () => {
  const talk = [
    ['最近那场比赛跑得怎么样', /后半程|后程|跑了/],
    ['后面掉速了没', /^没?掉/],
    ['为啥', /后半程|开头|最长|没掉|天热|记录里/],
    ['正常吗', /正常|掉得多/],
    ['心率呢', /平均心率 \d+/],
    ['中间走了没', /^没走|^走了/],
    ['那前一晚睡了多久', /睡/],
  ] as const
  const said = firstSentences(
    'veteran',
    talk.map(([question]) => question),
  )
  expect(said).toEqual(talk.map(([, expected]) => expect.stringMatching(expected)))
})

test('a session of repetitions is judged by its sets, and a slow run by what it was meant to be', () => {
  const [, even, target] = firstSentences('runner', ['上次间歇是哪天', '每组稳不稳', '达标了吗'])
  expect(even).toMatch(/^(很稳|匀|不太)/)
  expect(target).toMatch(/达标|按计划|没有对上的计划/)
  const [slow] = firstSentences('runner', ['上次恢复跑为啥跑那么慢'])
  expect(slow).toMatch(/^那是恢复跑，就该这么慢/)
})
