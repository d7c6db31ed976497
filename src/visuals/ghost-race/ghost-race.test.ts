/*
 * Checks the words and the plotted line that come from one parsed race whose leads include a gap.
 */
import { expect, test } from 'vitest'
import { finalLeadText, ghostPlot, kilometreReading, readGhostRace } from './ghost-race'

/**
 * There are six kilometres but only five leads, one of them null.
 */
const race = readGhostRace({
  ghosts: [{ key: 'last', label: '11月15日', role: '那次', diff: [4.9, 10.1, -5.05, null, 7] }],
  km: [1, 2, 3, 4, 5, 6].map((km) => ({ km, pace: 300, effort: km })),
  runs: 5,
})
const [ghost] = race.ghosts

test('the text of a kilometre says how many seconds were gained or lost on it, if that is known', () => {
  const won = race.kilometres.map(
    (km) => /快 \d+ 秒|慢 \d+ 秒/.exec(kilometreReading(race, ghost, km).text)?.[0],
  )
  // Kilometre 3 goes from 10.1 ahead to 5.05 behind, so 15.15 rounds to 15. Kilometres 4 and 5
  // both touch the null.
  expect(won).toEqual(['快 5 秒', '快 5 秒', '慢 15 秒', undefined, undefined, undefined])
  expect(finalLeadText(ghost)).toBe('+7')
})

test('the line crosses zero where one run overtook the other, and breaks where the lead is unknown', () => {
  const { line, span, scale } = ghostPlot(race, ghost)
  // The crossing lies at 2 + 10.1 / 15.15.
  expect(line.map(([km, lead]) => [Number(km.toFixed(2)), lead])).toEqual([
    [0, 0],
    [1, 4.9],
    [2, 10.1],
    [2.67, 0],
    [3, -5.05],
    [4, null],
    [5, 7],
  ])
  expect(span.to).toBe(6)
  expect(scale).toMatchObject({ low: -20, high: 20 })
})
