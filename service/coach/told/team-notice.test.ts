/*
 * Checks the texts that the coach writes for a team, its captain or a single mate, by talking to
 * it as people of the sample world. The world and the team's next session are set up once and
 * shared by all tests, and the expected sentences are built from them.
 */
import { expect, test } from 'vitest'
import { coachIsReady, firstSentence, talkWith } from '../../../tests/support/coach.ts'
import { weekdayName } from '../../../src/training/format.ts'
import { glanceAt } from '../../figures/glance.ts'
import { createWorld } from '../../index.ts'
import { people, sampleId } from '../../people.ts'
import { nextOfTeam, whereText } from './next-of-team.ts'

coachIsReady()

const world = createWorld()
const asCaptain = (...questions: string[]) => talkWith(world, 'captain', questions)
/**
 * The tests need a session ahead in the captain's team. Day and place are read from it, so the
 * expected texts move along with the sample data.
 */
const next = nextOfTeam(glanceAt(world, sampleId.captain))!
const where = whereText(next, '')
const day = weekdayName(next.day)

test('a text for the team says what the captain said, and drafts nothing', () => {
  // One talk with four turns: each answer has to keep what the earlier ones settled, so the new
  // time is still there once 带水 is added.
  const told = asCaptain(
    '帮我写个通知 除夕早上六点半 江湾体育场 10公里轻松跑',
    '改成七点',
    '再加一句带水',
    '短一点',
  )
  expect(told.map(firstSentence)).toEqual([
    '复制这句发：「除夕早上六点半，江湾体育场，10 公里轻松跑。」',
    '复制这句发：「除夕早上七点，江湾体育场，10 公里轻松跑。」',
    '复制这句发：「除夕早上七点，江湾体育场，10 公里轻松跑，带水。」',
    '复制这句发：「除夕早上七点，江湾体育场。」',
  ])
  expect(told.every(({ reply }) => reply.card === null)).toBe(true)
})

test('what the calendar knows of that day is added, unless it is called off', () => {
  const [lamp] = asCaptain(`写句话提醒大家${day}带头灯`)
  expect(firstSentence(lamp!)).toBe(`复制这句发：「${day}带头灯。${where}。」`)
  const [off] = asCaptain(`写条群消息 ${day}团课取消 下雨`)
  // A cancelled session must point to the next one and must not repeat where the cancelled one
  // would have met.
  expect(firstSentence(off!)).toContain(`「${day}团课取消，下雨。下次`)
  expect(firstSentence(off!)).not.toContain(where)
  // Asking how to write it counts as asking for the text, and has to give the same sentence.
  const [asked] = asCaptain(`通知怎么写 ${day}团课取消 下雨`)
  expect(firstSentence(asked!)).toBe(firstSentence(off!))
})

test('who writes to one mate or to the captain writes to nobody else', () => {
  const mate = people(world).get(sampleId.masiyuan)!.nickname
  expect(firstSentence(asCaptain(`写一段给${mate}的 让他${day}别上强度`)[0]!)).toBe(
    `复制这句发：「${mate}，${day}别上强度。」`,
  )
  const [toCaptain] = talkWith(world, 'member', ['帮我写句话跟队长请假 小腿伤了'])
  expect(firstSentence(toCaptain!)).toBe('复制这句发：「队长，请个假，小腿伤了。」')
})

test('who asks how to tell them, or whether they hear of it, gets no text', () => {
  // Neither beginning of a written text may show up, as both questions only ask how things work.
  for (const question of ['怎么通知大家时间变了', '我退出报名会通知大家吗'])
    expect(firstSentence(asCaptain(question)[0]!)).not.toMatch(/^复制|^写好了/)
})
