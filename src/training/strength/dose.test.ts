/*
 * Checks the short texts for doses and rests and the strip drawn for sets, mostly through tables
 * of input and expected text. `drawn` flattens a metronome's tokens into one string, so that their
 * order can be compared.
 */
import { expect, test } from 'vitest'
import { buildSetMetronome, formatAuxDose, formatDoseSeconds, normalizeRestText } from './dose'

// Below 100 seconds the text stays in seconds unless it is a whole minute; 100 becomes 1'40".
test.each([
  [45, '45"'],
  [60, "1'"],
  [90, '90"'],
  [99.4, '99"'],
  [100, `1'40"`],
  [125, `2'05"`],
  [0, ''],
  [null, ''],
])('an exercise of %s seconds has the dose “%s”', (seconds, text) => {
  expect(formatDoseSeconds(seconds)).toBe(text)
})

// A positive duration wins over a distance; 1.25 km is rounded to one decimal, 1.3.
test.each([
  [{ durationS: 90, distanceKm: 1 }, '90"'],
  [{ durationS: 0, distanceKm: 0.2 }, '200m'],
  [{ distanceKm: 1.25 }, '1.3km'],
  [{ distanceKm: 1 }, '1km'],
  [{}, ''],
  [null, ''],
])('the dose %o is written “%s”', (dose, text) => {
  expect(formatAuxDose(dose)).toBe(text)
})

// A bare number, a decimal or a range matches no pattern and is merely trimmed.
test.each([
  ['90秒', '90"'],
  ['60 SEC', "1'"],
  ['2m', "2'"],
  ['3 分钟', "3'"],
  ['1 分 30 秒', `1'30"`],
  ['1分05', `1'05"`],
  ['1分0秒', "1'"],
  ['1.5分钟', '1.5分钟'],
  [' 30-60秒 ', '30-60秒'],
  ['90', '90'],
  [undefined, ''],
])('a rest that the coach wrote as “%s” is shown as “%s”', (written, text) => {
  expect(normalizeRestText(written)).toBe(text)
})

/** |2 is the second set, - a rest, … the sets that are left out. */
const drawn = (sets: number | null) =>
  buildSetMetronome(sets, " 1' ")
    ?.tokens.map(
      (token) => ({ work: `|${'index' in token && token.index}`, rest: '-', ellipsis: '…' })[token.kind],
    )
    .join('')

// 3.7 is rounded down to 3, which still fits uncollapsed.
test.each([
  [null, undefined],
  [Infinity, undefined],
  [1, undefined],
  [2, '|1-|2'],
  [3.7, '|1-|2-|3'],
  [5, '|1-|2…|5'],
])('the strip for %s sets is %s', (sets, strip) => {
  expect(drawn(sets)).toBe(strip)
})

test('the strip says how many sets it stands for, and how long to rest', () => {
  expect(buildSetMetronome(2, "2'")).toMatchObject({
    visibleWorkBars: 2,
    collapsed: false,
    summaryLabel: "2 组 · 休 2'",
  })
  expect(buildSetMetronome(5, "1'")).toMatchObject({
    visibleWorkBars: 3,
    collapsed: true,
    summaryLabel: "共 5 组 · 休 1'",
  })
  expect(buildSetMetronome(5, '')?.summaryLabel).toBe('共 5 组')
})
