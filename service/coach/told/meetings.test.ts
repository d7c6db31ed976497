/*
 * Puts questions to the tellers as people of the sample world and checks the Chinese answers,
 * partly by exact text and partly by pattern. One world is shared by all the tests, so what one of
 * them changes stays for those after it. Days and names of sessions are taken from `nextOfTeam`,
 * which keeps the tests from hanging on a fixed date.
 */
import { expect, test } from 'vitest'
import { coachIsReady } from '../../../tests/support/coach.ts'
import { mondayOf } from '../../../src/lib/time.ts'
import { weekdayName } from '../../../src/training/format.ts'
import { glanceAt } from '../../figures/glance.ts'
import { createWorld } from '../../index.ts'
import { sampleId } from '../../people.ts'
import { setSharingLevel } from '../../sight/training-sharing.ts'
import { teamsOf } from '../../teams/teams.ts'
import { told } from './index.ts'
import { newSessionTold, ofNewSession } from './new-session.ts'
import { nextOfTeam } from './next-of-team.ts'

coachIsReady()

const world = createWorld()
/**
 * `said` carries the coach's previous answer, for questions that follow up on it. The `!` only
 * quiets the types: a null answer fails at the index.
 */
const answer = (who: keyof typeof sampleId, teller: string, question: string, said: string | null = null) =>
  told(glanceAt(world, sampleId[who], { question, said }), teller)!

test('an invitation is weighed with the day’s own session, and its parts are told by themselves', () => {
  const [advice, invitation] = answer('runner', 'invites', '约我跑步 去不去')
  expect(advice).toContain('右膝')
  expect(invitation).toMatch(/约你：.*\d\d:\d\d/)
  // The same invitation has just been told, so 几点 gets the clock alone.
  const [clock] = answer('runner', 'invites', '几点', `${advice}\n\n${invitation}`)
  expect(clock).toMatch(/^\S+ ?\d\d:\d\d。$/)
  expect(answer('runner', 'invites', '梁栋约我明天一起跑 20k 去不去')[0]).toContain('最多跑 10 公里')
})

test('whoever leads has a session made anew within the length that is left for it, and changes it', () => {
  const made = (question: string, who: 'captain' | 'member' = 'captain') =>
    newSessionTold(glanceAt(world, sampleId[who], { question }))
  const first = '周三课给个方案 总量8k以内'
  // 2 + 4 + 1 km make 7, and the jogs between the repeats add 0.6, which stays under the 8 km
  // allowed.
  expect(made(first)![0]).toBe('热身2公里，主课4 × 1000米，放松1公里，连组间慢跑一共7.6公里。')
  const then = (question: string) =>
    made(ofNewSession(first, glanceAt(world, sampleId.captain, { question }))!)![0]
  expect(then('加起来多少')).toMatch(/^一共7\.6公里/)
  expect(then('6k以内呢')).toContain('2 × 1000米')
  expect(made(first, 'member')).toBeNull()
})

test('who sees the runs is told as it is set for each team', () => {
  const teams = teamsOf(world, sampleId.runner)
  // A function, so that the question is put afresh after the sharing has changed.
  const asks = () => answer('runner', 'training-shown', '别人能看到我的跑步记录吗')[0]
  for (const { name } of teams) expect(asks()).toContain(name)
  for (const { id } of teams) setSharingLevel(world, sampleId.runner, id, 'NONE')
  expect(asks()).toMatch(/^看不到/)
})

test('who comes on a weekday is of the next session there, and who came of the last', () => {
  const next = nextOfTeam(glanceAt(world, sampleId.captain))!
  const weekday = weekdayName(next.day)
  expect(answer('captain', 'teamWhat', `${weekday}晚上练什么好`)[0]).toContain(next.session.details!.name)
  for (const teller of ['teamComes', 'teamLastSession']) {
    expect(answer('captain', teller, `${weekday}晚上几个人来`)[0]).toContain(next.session.details!.name)
    expect(answer('captain', teller, `${weekday}去了几个人`)[0]).toMatch(/报名 ?\d+ ?人，看得到/)
  }
})

test('a new time for the team is written by who leads it, and taken as heard by who takes part', () => {
  const next = nextOfTeam(glanceAt(world, sampleId.captain))!
  const wish = `${next.day}队里晚半小时集合`
  const [led] = answer('captain', 'teamChange', wish)
  // The new time is read from the leader's answer, and the member's answer must name the same one.
  const [, from, to] = /从 (\d\d:\d\d) 改成 (\d\d:\d\d)/.exec(led!)!
  expect(from).not.toBe(to)
  expect(answer('member', 'teamChange', wish)).toEqual([
    `那就是 ${to} 集合。`,
    expect.stringContaining(from!),
  ])
})

test('whether a mate runs much is told of the last weeks, on the first day of one too', () => {
  const monday = mondayOf(glanceAt(world, sampleId.runner).today)
  // Only the day is moved to Monday; the rest of the glance stays.
  const early = { ...glanceAt(world, sampleId.runner), today: monday }
  for (const question of ['马思远最近跑得多吗', '马思远最近是不是跑少了']) {
    const [first] = told({ ...early, question }, 'mateTooMuch')!
    expect(first).toMatch(/马思远最近四周跑了 \d+ 次/)
  }
  const [verdict] = told({ ...early, question: '马思远这周是不是跑太多了' }, 'mateTooMuch')!
  // A week without a run must not be judged by its 0 km.
  expect(verdict).not.toMatch(/ 0 公里，/)
})
