import { expect, test } from 'vitest'
import { coachIsReady, firstSentence, talkWith } from '../../../tests/support/coach.ts'
import { createWorld } from '../../index.ts'
import type { SampleName } from '../../people.ts'

coachIsReady()

const world = createWorld()

/** What he begins with, question after question of one talk */
const firstSentences = (name: SampleName, questions: readonly string[]) =>
  talkWith(world, name, questions).map(firstSentence)

test('the run that is talked of stays known, and each question about it is answered first', () => {
  const talk = [
    ['最近那场比赛跑得怎么样', /后半程|后程|跑了/],
    ['后面掉速了没', /^没?掉/],
    ['为啥', /因为|后半程|开头|最长|没掉|天热|记录里/],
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

test('what follows a figure, a forecast or a pause speaks of the same thing and the same runner', () => {
  const talks: [name: SampleName, ...talk: [question: string, expected: RegExp][]][] = [
    // A year's sum is no trend, and an autumn no usual month.
    ['veteran', ['这几年是不是越跑越少', /^(是|没有)，.+平均一年/]],
    ['veteran', ['我现在半马能跑多少', /半马/], ['比最好那次慢多少', /半马最好的是 1:\d\d/]],
    [
      'veteran',
      ['我最长一次跑了多远', /最长的一次/],
      ['哪天来着', /月.+日/],
      ['那去年呢', /^去年最长的一次/],
    ],
    // Beside that year, and not beside the best of all years.
    ['veteran', ['5公里比去年快了没', /最快.+去年最快/]],
    ['veteran', ['我五公里这几年是快了还是慢了', /^[快慢]了.+年最快/]],
    ['runner', ['上上周跑了几次', /次/], ['那算多还是少', /^上上周.+平时/]],
    // The jogs between the repetitions have no say.
    ['runner', ['上次间歇每组多少', /组/], ['比上次快没', /平均 \d:\d\d\/公里，前后差/]],
    ['runner', ['飞马该换了不', /^飞马/], ['另外那双呢', /^碳板/]],
    ['member', ['我多久没跑了', /天/], ['体能掉了没', /^几乎没掉|^没掉/], ['那还得歇几天', /右小腿都不疼/]],
    ['member', ['节奏跑我该跑多快', /\d:\d\d\/公里/], ['间歇我该跑多快', /\d:\d\d\/公里/]],
  ]
  for (const [name, ...talk] of talks) {
    const said = firstSentences(
      name,
      talk.map(([question]) => question),
    )
    expect(said).toEqual(talk.map(([, expected]) => expect.stringMatching(expected)))
  }
})

test('a session of repetitions is judged by its sets, and a slow run by what it was meant to be', () => {
  const [, even, target] = firstSentences('runner', ['上次间歇是哪天', '每组稳不稳', '达标了吗'])
  expect(even).toMatch(/^(很稳|匀|不太)/)
  expect(target).toMatch(/达标|按计划|没有对上的计划/)
  const [slow] = firstSentences('runner', ['上次恢复跑为啥跑那么慢'])
  expect(slow).toMatch(/^那是恢复跑，就该这么慢/)
})

test('a step back tells the run before, and the next step goes on from there', () => {
  const talks: [name: SampleName, ...talk: string[]][] = [
    ['runner', '我上一次间歇跑得咋样', '那再上一次呢', '再往前呢'],
    ['veteran', '我上场比赛跑得咋样', '再上一场呢', '再往前呢'],
  ]
  for (const [name, ...talk] of talks) expect(new Set(firstSentences(name, talk)).size).toBe(talk.length)
})
