import { expect, test } from 'vitest'
import { readQuestion } from '../coach/parsing/read.ts'
import { replyTo } from '../coach/reply.ts'
import { scriptForExactText } from '../coach/texts/scripts.ts'
import { figure } from '../coach/computed/figures.ts'
import { dayText } from '../figures/words.ts'
import { glanceAt, latestRun } from '../figures/glance.ts'
import { sampleId, type SampleName } from '../people.ts'
import { createWorld } from '../world.ts'
import { readAnatomy } from '../../src/visuals/session-anatomy/anatomy.ts'
import { monthDayLabel } from '../../src/lib/time.ts'
import { drawPicture } from './index.ts'
import ghostRace from './kinds/ghost-race.ts'
import raceDebrief from './kinds/race-debrief.ts'
import sessionAnatomy from './kinds/session-anatomy.ts'

const world = createWorld()

const asks = (name: SampleName, question: string) => {
  const { today } = glanceAt(world, sampleId[name])
  return glanceAt(world, sampleId[name], { parsed: readQuestion(question, { today }) })
}

test('the picture of a session shows the one that the coach’s answer describes', () => {
  const reps = asks('veteran', '上次间歇跑得怎么样')
  const drawn = sessionAnatomy.draw(reps)!
  expect(readAnatomy(drawn).reps).toHaveLength(Number(figure(reps, 'reps.count')))
  const day = latestRun(reps, ({ day }) => dayText(day, reps.today) === figure(reps, 'reps.day'))!.day
  expect(drawn.context).toContain(monthDayLabel(day))

  const last = asks('veteran', '刚跑完，帮我看看')
  const { splits } = readAnatomy(sessionAnatomy.draw(last)!)
  expect(splits).toHaveLength(Math.floor(Number(figure(last, 'lastRun.km'))))
})

test('the picture that compares a run with earlier ones is about the same run as the coach’s answer', () => {
  const question = '和同一条路的上次比快了还是慢了'
  const glance = asks('runner', question)
  const { run } = replyTo({ glance, script: scriptForExactText(question)!, mayRead: true })
  expect(ghostRace.draw(glance)!.context).toContain(monthDayLabel(run!.day))
})

test('the picture of a race shows no prediction that the race has clearly beaten', () => {
  for (const name of ['friend', 'runner', 'veteran'] as const) {
    const { totalSeconds, splits, predictedPace } = raceDebrief.draw(glanceAt(world, sampleId[name]))!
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
