/*
 * Merges three states of one form: what is typed, what was there before, and what is stored now.
 * Races are matched by `goalId`, not by name or position.
 */
import { expect, test } from 'vitest'
import { profileFormOf } from './form'
import { mergeProfileForms } from './merge'

const formOf = (pace: string, ...races: [id: string, name: string][]) =>
  profileFormOf(
    {
      weightKg: 53,
      lactateThreshold: { pace },
      raceGoals: races.map(([goalId, targetRaceName]) => ({ goalId, targetRaceName })),
    },
    '2026-12-23',
  )

test('what changed elsewhere arrives in the open form, and what was typed stays', () => {
  const before = formOf('4:10', ['a', '滨江 10 公里'], ['b', '环湖半马'], ['c', '城市马拉松'], ['d', '越野'])
  // The runner renamed `a`, removed `c` and added `new`. Elsewhere, `a` and `b` got other names,
  // `d` was removed and `coach` was added. So the typed name of `a` wins, `c` stays removed, and
  // the untouched `d` disappears.
  const typed = formOf('4:10', ['a', '滨江'], ['b', '环湖半马'], ['d', '越野'], ['new', '我的比赛'])
  typed.weightKg = '5'
  const now = formOf(
    '4:05',
    ['a', '滨江 10 公里赛'],
    ['b', '环湖半程马拉松'],
    ['c', '城市马拉松'],
    ['coach', '测试赛'],
  )
  const half = typed.raceGoals[0]

  const merged = mergeProfileForms(typed, before, now)
  expect([merged.lactateThresholdPace, merged.weightKg]).toEqual(['4:05', '5'])
  expect(merged.raceGoals.map(({ targetRaceName }) => targetRaceName)).toEqual([
    '滨江',
    '环湖半程马拉松',
    '我的比赛',
    '测试赛',
  ])
  // The same object, because its fields would otherwise be mounted again.
  expect(merged.raceGoals[0]).toBe(half)
})

test('a race that was just saved doesn’t come back as a second one', () => {
  const typed = formOf('4:10', ['new', '我的比赛'])
  // `new` is missing from `before`, so only its id among the typed races keeps it from being added
  // again.
  expect(
    mergeProfileForms(typed, formOf('4:10'), formOf('4:10', ['new', '我的比赛'])).raceGoals,
  ).toHaveLength(1)
})
