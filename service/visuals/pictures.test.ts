/*
 * Checks that the pictures agree with the rest of the service: with the forecasts and body status
 * behind the pages, with the coach's figures and with what a runner may do. Most tests create a
 * world, take a glance at a sample person and compare a drawn picture with the figure computed
 * elsewhere. Where a test changes something first, it does so in its own world, so the others
 * aren't affected.
 */
import { expect, test } from 'vitest'
import { figure, situations } from '../coach/computed/figures.ts'
import { forecastOver } from '../figures/ability.ts'
import { glanceAt, latestRun, runsOfDays } from '../figures/glance.ts'
import { repsOf } from '../figures/which-run.ts'
import { bodyStatusOf } from '../body/status.ts'
import { sampleId } from '../people.ts'
import { startConversation } from '../../tests/support/coach.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'
import { createWorld } from '../world.ts'
import { readCapability } from '../../src/visuals/capability-curve/capability.ts'
import { capabilityDecision } from '../../src/visuals/capability-curve/goal-tiers.ts'
import { readReadiness } from '../../src/visuals/readiness/readiness.ts'
import { drawPicture } from './index.ts'
import capabilityCurve from './kinds/capability-curve.ts'
import readinessPicture from './kinds/readiness.ts'
import trainingPortrait from './kinds/training-portrait.ts'

test('pictures show the same predicted race time and the same readiness as the pages', () => {
  const world = createWorld()
  const glance = glanceAt(world, sampleId.veteran)
  const capability = readCapability(capabilityCurve.draw(glance)!)
  const race = capability.predictions[capability.firstRace]!
  const { predictedSeconds } = capabilityDecision(race, capability, {})
  // Comparing the ratio makes the tolerance relative: three digits allow a difference below
  // 0.0005, which is under 1.8 seconds for a race of an hour.
  expect(predictedSeconds / forecastOver(glance, race.meters / 1000)!).toBeCloseTo(1, 3)

  const { score } = readReadiness(readinessPicture.draw(glance)!)
  expect(score!.value).toBe(Math.round(bodyStatusOf(world, glance.userId).readiness!.score!))
})

test('the picture of readiness begins with recent nights, and recommends no hard training to somebody with a fever', async () => {
  const { world, ...service } = await startOwnService()
  // Takes a new glance on each call, so that the picture reflects the changed binding and, later,
  // the message about the fever.
  const draw = () => readinessPicture.draw(glanceAt(world, sampleId.veteran))!
  // One of the two watches has lost its login.
  const binding = { bound: true, authState: 'AUTHORIZED' }
  await clientFor(service, 'veteran')('POST', '/sample/device', {
    person: 'veteran',
    vendor: 'huawei',
    binding,
  })
  // `toEqual` compares the order, too, so the night's resting heart rate has to come first.
  expect(draw().metrics.map(({ key }) => key)).toEqual(['resting_hr', 'sleep', 'hrv'])

  expect(draw().headline).toMatch(/^今天/)
  // This has to be checked before the message about the fever is sent, to show that the message is
  // what changes the headline.
  startConversation(world, 'veteran')('我发烧了')
  expect(draw().headline).toBe('夜里的数据都在这里')
})

test('hill repetitions count as hill runs, and a runner whose routes are all hilly has other runs, too', () => {
  const glance = glanceAt(createWorld(), sampleId.runner)
  // Gives every run a big climb, so that sorting by climb would leave no kind but hill runs. The
  // 120 days cover the portrait's sixteen weeks, which are at most 112 days. The entries are
  // changed in place, and the portrait has to read the same objects.
  for (const { entry } of runsOfDays(glance, 120)) Object.assign(entry, { elevationMeters: 900 })
  const last = latestRun(glance, (run) => repsOf(run).length > 0)!
  // The run still has reps, but its name now mentions a hill. Hill runs are tried before
  // intervals, so it has to change its kind.
  Object.assign(last.entry, { name: '上坡 7 × 300 米' })
  const { clusters } = trainingPortrait.draw(glance)!
  // Not an exact date, since a later hill run may be the last of its kind.
  expect(clusters.some(({ name, last: day }) => name === '上坡跑' && day >= last.day)).toBe(true)
  // Other kinds may occur as well, and their order doesn't matter here.
  expect(clusters.map(({ name }) => name)).toEqual(expect.arrayContaining(['恢复跑', '有氧跑', '间歇']))
})

test('only a runner who may run gets the picture that plans how much to run', () => {
  const world = createWorld()
  const isDrawn = (name: 'member' | 'runner') =>
    drawPicture('form_forecast', glanceAt(world, sampleId[name])) !== null
  expect([isDrawn('member'), isDrawn('runner')]).toEqual([false, true])
})

test('the coach’s words, his table and his pictures agree on the threshold and on what is missing', () => {
  const world = createWorld()
  const glances = Object.values(sampleId).map((id) => glanceAt(world, id))
  // The threshold is only required of people for whom the coach has a table of paces.
  const withTable = glances.filter((glance) => figure(glance, 'paces.table'))
  expect(withTable.map((glance) => figure(glance, 'me.thresholdPace'))).not.toContain(null)
  const portrayed = glances.filter((glance) => trainingPortrait.draw(glance))
  const isLongMissing = portrayed.map(situations.fewLong!)
  // Both answers have to occur among the sample people; otherwise the comparison below would test
  // only one of the two cases.
  expect(new Set(isLongMissing)).toEqual(new Set([true, false]))
  // A missing long run is the first thing the portrait looks for, so its headline must be this
  // sentence exactly when the situation holds, whatever else is missing.
  expect(portrayed.map((glance) => trainingPortrait.draw(glance)!.headline === '最近四周没有长距离')).toEqual(
    isLongMissing,
  )
})
