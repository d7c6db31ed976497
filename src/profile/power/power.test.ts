/*
 * Feeds raw summaries to the card and rows to the table, and compares what a runner would see. The
 * helpers add only what a case needs, such as an anchor, so most fields are absent in most cases
 * and the defaults are tested along the way.
 */
import { expect, test } from 'vitest'
import { buildOrvPowerCard } from './card'
import { formatRaceTime } from './summary'
import { buildOrvPowerTable } from './table'

/**
 * A value left out becomes undefined, so three speeds leave the marathon unknown.
 */
const speeds = (...values: number[]) =>
  Object.fromEntries(
    ['5k', '10k', 'halfMarathon', 'marathon'].map((key, at) => [key, { speed_mps: values[at] }]),
  )
const cardOf = (summary: object) => buildOrvPowerCard({ has_anchor: true, ...summary })!
/**
 * `Z3` is expected as the third zone, at index 2.
 */
const zoneOf = (band: object) => {
  const { status, rangeText, lapText } = cardOf({ pace_bands: { Z3: band } }).zones[2]!
  return [status, rangeText, lapText]
}

test('a score is read whether its key is in snake or camel case, and even if it is text; `has_anchor` only counts as a boolean', () => {
  const texts = { orvText: '58.3', orvBandText: '±1.2', vdotText: 'VDOT 52', tagText: '速度型' }
  expect(cardOf({ orv_score: 58.3, orv_band_half: 1.2, vdot: 51.6, archetype: '速度型' })).toMatchObject(
    texts,
  )
  expect(cardOf({ orvScore: '58.3', orvBandHalf: 1.2, vdot: 51.6, archetype: '速度型' })).toMatchObject(texts)
  // A text in place of the boolean costs only the anchor, and the card is still built; null gives
  // no card at all.
  expect(buildOrvPowerCard({ has_anchor: 'true' })).toMatchObject({ hasAnchor: false, orvText: '--' })
  expect(buildOrvPowerCard(null)).toBeNull()
})

// The lap of 110.4 seconds in the second case replaces the calculated 116. The last two cases lack
// a limit that their status needs, so they end up empty.
test.each([
  [{ status: 'closed', slow_s: 300, fast_s: 280 }, ['closed', '5\'00" – 4\'40"', '116"']],
  [{ status: 'closed', slowS: 300, fastS: 280, lap400S: 110.4 }, ['closed', '5\'00" – 4\'40"', '110"']],
  [{ status: 'open', slow_s: 240 }, ['open', '快于 4\'00"', '96"']],
  [{ status: 'open' }, ['empty', '补填 400m', '']],
  [{ status: 'closed', slow_s: 300 }, ['empty', '补填 400m', '']],
])('a zone with %j has the status and texts %j', (band, texts) => {
  expect(zoneOf(band)).toEqual(texts)
})

// `hasShortData` counts only while `has_sprint_data` is absent: an explicit false wins over it.
test.each([
  [{}, ['5K', '10K', '半马', '全马']],
  [{ hasShortData: true }, ['100m', '10K', '半马', '全马']],
  [{ hasShortData: true, has_sprint_data: false }, ['5K', '10K', '半马', '全马']],
  [{ only_short_extrap: true, has_sprint_data: true }, ['100m', '5K', '10K', '半马']],
])('with %j, the curve shows the races %j', (summary, labels) => {
  expect(cardOf(summary).nodes.map(({ label }) => label)).toEqual(labels)
})

test('the curve follows the speeds if all are known, and its band counts as wide if the uncertainty is above 3', () => {
  // The second point shows the calculation: 4.8 lies 0.6 above the lowest speed in a spread of
  // 1.8, so its height is 0.38 and its y is 47.68. The usual half band of 5.04 puts the edges at
  // 42.6 and 52.7.
  expect(cardOf({ race_predictions: speeds(6, 4.8, 4.5, 4.2) }).bandPath).toBe(
    'M24.6 14.5 L88.2 42.6 L151.8 49.7 L215.4 56.7 L215.4 66.8 L151.8 59.8 L88.2 52.7 L24.6 24.6 Z',
  )
  const usual = cardOf({}).nodes.map(({ y }) => y)
  // One missing speed gives the same heights as none at all.
  expect(cardOf({ race_predictions: speeds(6, 4.8, 4.5) }).nodes.map(({ y }) => y)).toEqual(usual)
  expect([3, 3.1].map((half) => cardOf({ orv_band_half: half }).wideRibbon)).toEqual([false, true])
})

// The change to minutes depends on the value before rounding: 99.999 is still shown in seconds, as
// `100s`, while 100 becomes `1:40`. Zero counts as unknown, like null.
test.each([
  [11.5, '11.5s'],
  [12, '12s'],
  [99.999, '100s'],
  [100, '1:40'],
  [3725, '1:02:05'],
  [0, '--'],
  [null, '--'],
])('the race time %s, in seconds, is shown as %s', (seconds, text) => {
  expect(formatRaceTime(seconds)).toBe(text)
})

// 57 is equally far from 56 and 58, and the lower level is marked. Without a score, no row is.
test.each([
  [57, 56],
  [57.1, 58],
  [null, undefined],
])('for the score %s, the table marks the level %s, never one of another archetype', (score, level) => {
  // The rows are given from high to low, but the table is expected from low to high. The row added
  // below matches 57 exactly, and must be left out because of its archetype.
  const rows = [58, 56, 54].map((orv_level) => ({ orv_level, archetype: '速度型' }))
  const table = buildOrvPowerTable([...rows, { orv_level: 57, archetype: '耐力型' }], '速度型', score)
  expect(table.map(({ orvText }) => orvText)).toEqual(['54.0', '56.0', '58.0'])
  expect(table.find(({ isMe }) => isMe)?.orvLevel).toBe(level)
})
