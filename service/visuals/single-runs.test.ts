/*
 * Checks that pictures of single runs are about the same run, and give the same numbers, as the
 * coach's answers. The tests glance at a sample person, often with a parsed question or a chosen
 * activity, and hold the drawn picture against the coach's figures or reply. The last test checks
 * for which runners these pictures are drawn at all.
 */
import { expect, test } from 'vitest'
import { readQuestion } from '../coach/parsing/read.ts'
import { replyTo } from '../coach/reply.ts'
import { scriptForExactText } from '../coach/texts/scripts.ts'
import { figure } from '../coach/computed/figures.ts'
import { dayText, paceText } from '../figures/words.ts'
import { glanceAt, latestRun, runsOfDays } from '../figures/glance.ts'
import { sampleId, type SampleName } from '../people.ts'
import { createWorld } from '../world.ts'
import { readAnatomy } from '../../src/visuals/session-anatomy/anatomy.ts'
import { monthDayLabel } from '../../src/lib/time.ts'
import { drawPicture } from './index.ts'
import ghostRace from './kinds/ghost-race.ts'
import raceDebrief from './kinds/race-debrief.ts'
import sessionAnatomy from './kinds/session-anatomy.ts'

/**
 * Shared by all tests here, so a test that changed it would affect those after it.
 */
const world = createWorld()

/**
 * Reading a question needs the date of today, which a first glance supplies; the second glance
 * then carries the parsed question.
 */
const asks = (name: SampleName, question: string) => {
  const { today } = glanceAt(world, sampleId[name])
  return glanceAt(world, sampleId[name], { parsed: readQuestion(question, { today }) })
}

test('the picture of a session shows the one that the coach’s answer describes', () => {
  const reps = asks('veteran', '上次间歇跑得怎么样')
  const drawn = sessionAnatomy.draw(reps)!
  expect(readAnatomy(drawn).reps).toHaveLength(Number(figure(reps, 'reps.count')))
  // The coach gives the day in words, so the run is found by putting each day into the same words,
  // and its date is then looked for in the picture's context.
  const day = latestRun(reps, ({ day }) => dayText(day, reps.today) === figure(reps, 'reps.day'))!.day
  expect(drawn.context).toContain(monthDayLabel(day))

  const last = asks('veteran', '刚跑完，帮我看看')
  const { splits } = readAnatomy(sessionAnatomy.draw(last)!)
  // Only full kilometres have a split: a run of 10.6 km has ten.
  expect(splits).toHaveLength(Math.floor(Number(figure(last, 'lastRun.km'))))
})

test('the picture of a run without reps shows the halves of which the coach’s answer speaks, and no kilometre of a drive home', () => {
  const runs = runsOfDays(glanceAt(world, sampleId.runner), 60)
  const shown = runs.flatMap(({ entry }) => {
    const glance = glanceAt(world, sampleId.runner, { activityId: entry.id })
    const drawn = sessionAnatomy.draw(glance)
    const { isReps, halves, splits } = readAnatomy(drawn ?? {})
    // Runs with reps add nothing to `shown`, as `flatMap` drops the empty list.
    if (isReps) return []
    const paces = [halves!.first, halves!.second]
    expect(paces.map((pace) => paceText(pace))).toEqual(
      ['firstHalf', 'secondHalf'].map((half) => figure(glance, `lastRun.${half}`)),
    )
    // If the headline names no difference, nothing matches: `word` is undefined and `seconds` is
    // 0.
    const [, word, seconds = 0] = /每公里([快慢])了 (\d+) 秒/.exec(drawn!.headline) ?? []
    // Negative when the second half was faster. From 330 to 322 it is -8, and the headline has to
    // say 快了 8 秒. From 330 to 332 it is 2, which is within the 3 seconds that count as no change,
    // so the headline may name none.
    const change = Math.round(paces[1]! - paces[0]!)
    expect(word === '快' ? -Number(seconds) : Number(seconds)).toBe(Math.abs(change) > 3 ? change : 0)
    return splits.map(({ pace }) => pace)
  })
  // In seconds per kilometre, so each has to be slower than 3:00. A kilometre driven at 60 km/h
  // would take 60 seconds and fail here.
  expect(Math.min(...shown)).toBeGreaterThan(180)
})

test('the picture that compares a run with earlier ones is about the same run as the coach’s answer', () => {
  const question = '和同一条路的上次比快了还是慢了'
  const glance = asks('runner', question)
  // The reply gets the same glance as the picture, so both have to choose the run from the same
  // question.
  const { run } = replyTo({ glance, script: scriptForExactText(question)!, mayRead: true })
  expect(ghostRace.draw(glance)!.context).toContain(monthDayLabel(run!.day))
})

test('the picture of a race shows no prediction that the race has clearly beaten', () => {
  for (const name of ['friend', 'runner', 'veteran'] as const) {
    const { totalSeconds, splits, predictedPace } = raceDebrief.draw(glanceAt(world, sampleId[name]))!
    // With a predicted pace of 300 seconds, the race must have averaged more than 282 per split.
    // Without a prediction the left side is 0 and the check passes.
    expect((predictedPace ?? 0) * 0.94).toBeLessThan(totalSeconds / splits.length)
  }
})

test.each(['race_debrief', 'session_anatomy', 'ghost_race', 'climbing', 'aerobic_decoupling'])(
  'the picture %s is drawn for a runner with enough runs, but not for a newcomer',
  (kind) => {
    expect(drawPicture(kind, glanceAt(world, sampleId.runner))).not.toBeNull()
    expect(drawPicture(kind, glanceAt(world, sampleId.newcomer))).toBeNull()
  },
)
