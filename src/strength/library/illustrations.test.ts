/*
 * Checks the credits of the exercise illustrations twice: every real entry must be valid and have
 * its picture on disk, and a made-up entry must be rejected as soon as one detail is wrong.
 */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { EXERCISE_ILLUSTRATION_CREDITS, validIllustrationCredit } from './illustrations'

test.each(Object.entries(EXERCISE_ILLUSTRATION_CREDITS))(
  'the illustration of exercise %s exists and has all its credits',
  (id, { matchedName, src }) => {
    expect(validIllustrationCredit({ id, name: matchedName })).not.toBeNull()
    // The path is relative to the working directory, so the tests have to run from the folder that
    // contains `public`.
    expect(existsSync(`public${src}`)).toBe(true)
  },
)

/**
 * Valid as it stands; each row below replaces at most one field, so a rejection can be traced to
 * that field.
 */
const taken = {
  src: '/exercise-illustrations/wger/1373.png',
  sourceUrl: 'https://example.org/picture',
  author: 'Ana',
  license: 'CC BY-SA 4.0',
  licenseUrl: 'https://example.org/licence',
  matchedName: 'calf raise',
  sourceType: 'wger' as const,
  changes: '未修改',
}

test.each([
  ['with all its credits', {}, true],
  ['of another exercise', { src: '/exercise-illustrations/wger/1374.png' }, false],
  ['from another site', { src: 'https://example.org/exercise-illustrations/wger/1373.png' }, false],
  ['in the wrong folder', { src: '/exercise-illustrations/original/1373.png' }, false],
  ['chosen for an exercise of another name', { matchedName: 'squat' }, false],
  ['without its author', { author: ' ' }, false],
  ['whose source is no web address', { sourceUrl: 'javascript:alert(1)' }, false],
  ['without a note on changes', { changes: undefined }, false],
])('an illustration %s is shown: $2', (_, change, isShown) => {
  // The key stays 1373 whatever the row changes, so a picture numbered 1374 no longer fits its
  // exercise.
  const credits = { '1373': { ...taken, ...change } }
  expect(validIllustrationCredit({ id: '1373', name: 'calf raise' }, credits) !== null).toBe(isShown)
})
