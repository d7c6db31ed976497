import { expect, test } from 'vitest'
import { replyTo } from '../coach/answers.ts'
import { figure } from '../coach/figures.ts'
import { dayText } from '../figures/words.ts'
import { glanceAt, latestRun } from '../figures/glance.ts'
import { scriptFor } from '../coach/choosing.ts'
import { sampleId } from '../people.ts'
import { createWorld } from '../world.ts'
import { readAnatomy } from '../../src/visuals/session-anatomy/anatomy.ts'
import { monthDayLabel } from '../../src/lib/time.ts'
import { drawPicture } from './index.ts'
import ghostRace from './kinds/ghost-race.ts'
import sessionAnatomy from './kinds/session-anatomy.ts'
import { coachIsReady } from '../../tests/support/coach.ts'

coachIsReady()

const world = createWorld()

test('the session that is drawn is the one that the answer speaks of', () => {
  const reps = glanceAt(world, sampleId.veteran, { question: '上次间歇跑得怎么样' })
  const drawn = sessionAnatomy.draw(reps)!
  expect(readAnatomy(drawn).reps).toHaveLength(Number(figure(reps, 'reps.count')))
  const day = latestRun(reps, ({ day }) => dayText(day, reps.today) === figure(reps, 'reps.day'))!.day
  expect(drawn.context).toContain(monthDayLabel(day))

  const last = glanceAt(world, sampleId.veteran, { question: '刚跑完，帮我看看' })
  const { splits } = readAnatomy(sessionAnatomy.draw(last)!)
  expect(splits).toHaveLength(Math.floor(Number(figure(last, 'lastRun.km'))))
})

test('he has looked at the run that he draws against an earlier one', () => {
  const question = '和同一条路的上次比快了还是慢了'
  const glance = glanceAt(world, sampleId.runner, { question })
  const { run } = replyTo({ glance, script: scriptFor(question), mayRead: true })
  expect(ghostRace.draw(glance)!.context).toContain(monthDayLabel(run!.day))
})

test.each(['race_debrief', 'session_anatomy', 'ghost_race', 'climbing', 'aerobic_decoupling'])(
  '%s is drawn of whoever ran enough, and of nobody else',
  (kind) => {
    expect(drawPicture(kind, glanceAt(world, sampleId.runner))).not.toBeNull()
    expect(drawPicture(kind, glanceAt(world, sampleId.newcomer))).toBeNull()
  },
)
