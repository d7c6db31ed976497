import { expect, test } from 'vitest'
import { forecastOver } from '../figures/ability.ts'
import { glanceAt } from '../figures/glance.ts'
import { bodyStatusOf } from '../body/status.ts'
import { sampleId } from '../people.ts'
import { createWorld } from '../world.ts'
import { readCapability } from '../../src/visuals/capability-curve/capability.ts'
import { capabilityDecision } from '../../src/visuals/capability-curve/goal-tiers.ts'
import { readReadiness } from '../../src/visuals/readiness/readiness.ts'
import { drawPicture } from './index.ts'
import capabilityCurve from './kinds/capability-curve.ts'
import readinessPicture from './kinds/readiness.ts'

test('pictures show the same predicted race time and the same readiness as the pages', () => {
  const world = createWorld()
  const glance = glanceAt(world, sampleId.veteran)
  const capability = readCapability(capabilityCurve.draw(glance)!)
  const race = capability.predictions[capability.firstRace]!
  const { predictedSeconds } = capabilityDecision(race, capability, {})
  expect(predictedSeconds / forecastOver(glance, race.meters / 1000)!).toBeCloseTo(1, 3)

  const { score } = readReadiness(readinessPicture.draw(glance)!)
  expect(score!.value).toBe(Math.round(bodyStatusOf(world, glance.userId).readiness!.score!))
})

test('only a runner who may run gets the picture that plans how much to run', () => {
  const world = createWorld()
  const isDrawn = (name: 'member' | 'runner') =>
    drawPicture('form_forecast', glanceAt(world, sampleId[name])) !== null
  expect([isDrawn('member'), isDrawn('runner')]).toEqual([false, true])
})
