/*
 * Checks the answers about paces, hoped times, forecasts and heart rate zones against one sample
 * world. Expected values are mostly derived from the forecast or from an earlier answer, so the
 * tests hold relations between answers more than fixed numbers.
 */
import { expect, test } from 'vitest'
import { forecastOver } from '../../figures/ability.ts'
import { glanceAt } from '../../figures/glance.ts'
import { hoped } from '../../figures/races.ts'
import { paceText } from '../../figures/words.ts'
import { createWorld } from '../../index.ts'
import { sampleId } from '../../people.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { figure } from '../figures.ts'
import { told } from './index.ts'
import { pacingTellers } from './pacing.ts'

const world = createWorld()
/**
 * Gives the first sentence of the answer, or an empty string where the teller returns nothing, so
 * that a missing answer fails the match.
 */
const first = (teller: string, question: string, name: keyof typeof sampleId = 'runner') =>
  pacingTellers[teller]!(glanceAt(world, sampleId[name], { question }))?.[0] ?? ''

const marathon = forecastOver(glanceAt(world, sampleId.runner), 42.195)!
/** So many seconds a kilometre beside what the runner is worth over a marathon */
const beside = (seconds: number) => paceText(marathon / 42.195 + seconds).replace('/公里', '')

test('a pace is held over what the runner may run at it, and no farther', () => {
  // Ten seconds a kilometre lie well outside the one per cent band that is answered with 刚好; at a
  // pace of 300 seconds that band is only 3 wide.
  expect(first('holds', `${beside(10)}跑全马我扛得住吗`)).toMatch(/^扛得住/)
  expect(first('holds', `${beside(-10)}跑全马我扛得住吗`)).toMatch(/^扛不住/)
  expect(first('holds', `${beside(10)}我能坚持多久`)).toMatch(/^能跑完一个全马/)
  expect(first('holds', `${beside(-15)}我能坚持多久`)).toMatch(/^全力能撑/)
  expect(first('holds', '我能跑几公里', 'newcomer')).toMatch(/^先按时间来/)
})

test('a time is hoped for over the distance that it can be of', () => {
  const kmHoped = (question: string) => hoped(glanceAt(world, sampleId.runner, { question }))?.km
  // A time that does not suit the distance gives no hope at all: 1:25 over a marathon would be
  // about 121 seconds a kilometre.
  expect(['半马能进1:25吗', '全马能进1:25吗', '全马能进3小时吗', '半马能进3小时吗'].map(kmHoped)).toEqual([
    21.0975,
    undefined,
    42.195,
    undefined,
  ])
})

test('minutes that are hoped for are those of the distance that is named', () => {
  const wanted = (question: string) => hoped(glanceAt(world, sampleId.runner, { question }))?.wanted
  // Of the two times, 41 is what is run now and 38 the goal, so 2280 seconds are expected.
  expect(wanted('10公里用时41分钟能进步到38吗')).toBe(38 * 60)
})

test('a half marathon is forecast alike, asked for alone, beside other distances or beside last year', () => {
  const glance = glanceAt(world, sampleId.veteran, { question: '我比去年强了吗' })
  const time = formatClockDuration(forecastOver(glance, 21.0975)!)
  expect(figure(glance, 'able.table')).toContain(`| 半马 | ${time} |`)
  expect(told(glance, 'than-then')!.join()).toContain(time)
})

test('a heart rate, a pace and a zone say the same of each other', () => {
  // The limits are read out of the answer itself, and the test stops here if its wording no longer
  // fits the pattern.
  const [, low = '', high = '', fast = ''] = /心率(\d+)–(\d+)，配速([\d:]+)/.exec(first('zone', '二区多少'))!
  const middle = Math.round((Number(low) + Number(high)) / 2)
  expect(first('zone', `心率${middle}是几区`)).toContain('二区')
  // Of several the last is meant.
  expect(first('zone', `心率${middle}是几区 那${Number(high) + 3}呢`)).toContain('三区')
  // The fast end of zone two borders on zone three, so either is accepted.
  expect(first('zone', `${fast}算几区`)).toMatch(/[二三]区/)
})
