/*
 * Puts questions to the coach in a new world for each test and looks for phrases in the answer, or
 * for their absence. The clock stands at noon on `today`, so distances in days to a race or a
 * session stay the same on every run. Each test changes the sample person's profile, diary or
 * injuries before it asks.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { shiftDateKey } from '../../../src/lib/time.ts'
import { startConversation } from '../../../tests/support/coach.ts'
import { injuriesOf, removeInjury } from '../../body/injuries.ts'
import { sampleId } from '../../people.ts'
import { profileOf } from '../../profile/athlete-profile.ts'
import { diaryOf } from '../../training/diary.ts'
import { createWorld } from '../../world.ts'

const today = '2026-12-28'
// Without fake timers switched on, `setSystemTime` mocks only the date, so timers keep running.
// The offset pins the instant, whatever the machine's time zone.
beforeEach(() => void vi.setSystemTime(`${today}T12:00:00+08:00`))
afterEach(() => void vi.useRealTimers())

// The rows lie on both sides of the thresholds: 13 days before a half marathon it is too early (10
// days), 13 days before a marathon (14 days) the taper has begun.
test.each([
  ['半程马拉松', 21.0975, 13, '现在还不用减，赛前 10 天再说。', '还有 13 天'],
  ['半程马拉松', 21.0975, 10, '从现在起，跑量减到平时的一半', '还有 10 天'],
  ['全程马拉松', 42.195, 15, '现在还不用减，赛前 14 天再说。', '还有 15 天'],
  ['全程马拉松', 42.195, 13, '从现在起，跑量减到平时的一半', '还有 13 天'],
])(
  'before a %s (%d km) in %i days, the coach says when to taper and counts the days',
  (raceType, distanceKm, days, ...said) => {
    const world = createWorld()
    const profile = profileOf(world, sampleId.veteran)
    const [race] = profile.raceGoals!
    // Replaces the whole list, so that no other goal of the sample profile can be the next race.
    profile.raceGoals = [{ ...race!, raceType, distanceKm, targetRaceDate: shiftDateKey(today, days) }]
    const answer = startConversation(world, 'veteran')('什么时候开始减量')
    for (const text of said) expect(answer).toContain(text)
  },
)

test('four days before a race, somebody without runs in the last weeks isn’t told to train as usual', () => {
  const world = createWorld()
  const profile = profileOf(world, sampleId.veteran)
  const race = { raceType: '半程马拉松', distanceKm: 21.0975, targetRaceDate: shiftDateKey(today, 4) }
  profile.raceGoals = [{ ...profile.raceGoals![0]!, ...race }]
  diaryOf(world, sampleId.veteran).activities = []
  expect(startConversation(world, 'veteran')('赛前怎么减量')).toContain('从现在起少跑，落下的别补。')
})

// The open injury has to go first: for an injured runner `beside` returns advice about the injury
// before it reaches the pace.
test('the coach names the pace of a single run, but none below a list of several', () => {
  const world = createWorld()
  removeInjury(
    world,
    injuriesOf(world, sampleId.runner).find(({ status }) => status !== 'RECOVERED')!,
  )
  const ask = startConversation(world, 'runner')
  expect(ask('后天的课是什么')).toContain('配速')
  expect(ask('这周还剩什么课')).not.toContain('配速')
})
