import { expect, test } from 'vitest'
import { SPOT_TARGETS } from '@/training/body/spots'
import { feedbackFromForm, formOf } from './answers'
import { FEEDBACK_STEPS, nextFeedbackStep, runPhrase, shouldPromptFeedback } from './guide'
import { spotsIn, withSpotToggled } from './places'

const run = { promptEnabled: true, feedbackExists: false, startTime: '2024-05-01T23:40:00+08:00' }
test.each([
  ['on its own day', run, '2024-05-01', true],
  ['two days later', run, '2024-05-03', true],
  ['three days later', run, '2024-05-04', false],
  ['before it began', run, '2024-04-30', false],
  ['when it was told of', { ...run, feedbackExists: true }, '2024-05-01', false],
  ['when the runner wants no questions', { ...run, promptEnabled: false }, '2024-05-01', false],
  ['without a readable day', { ...run, startTime: '01/05/2024' }, '2024-05-01', false],
])('a run is asked about %s: %o', (_, prompt, today, isAsked) => {
  expect(shouldPromptFeedback(prompt, today)).toBe(isAsked)
})

test('only pain calls for more than three answers', () => {
  const way = (painPresent: boolean | null) =>
    FEEDBACK_STEPS.filter((step) => nextFeedbackStep(step, { painPresent }) !== null).length + 1
  expect([way(null), way(false), way(true)]).toEqual([3, 3, 7])
})

test.each([
  [{ startTime: '2024-05-01T07:12:00+08:00', name: ' 晨跑 ', distanceKm: 10 }, '07:12 晨跑，10.0 公里'],
  [{ name: '', activityType: 'STRENGTH', distanceKm: 0 }, '力量训练'],
  [{}, '训练'],
])('%o is spoken of as %s', (prompt, phrase) => expect(runPhrase(prompt)).toBe(phrase))

test('what hurt is told in single places, and not at all where nothing hurts', () => {
  const form = { ...formOf(), painPresent: true, painPlaces: '左膝，右踝、, 腰', painSeverity: 2, note: ' ' }
  expect(feedbackFromForm(form)).toMatchObject({
    painLocations: ['左膝', '右踝', '腰'],
    painSeverity: 2,
    note: null,
  })
  for (const painPresent of [false, null]) {
    expect(feedbackFromForm({ ...form, painPresent })).toMatchObject({
      painPresent,
      painLocations: null,
      painSeverity: null,
    })
  }
})

test('each place of the body map has words that lead back to it', () => {
  for (const { name, spot } of Object.values(SPOT_TARGETS).flat()) {
    const written = withSpotToggled('右脚大脚趾外侧的水泡', spot)
    expect(written).toBe(`右脚大脚趾外侧的水泡、${name}`)
    expect(spotsIn(name)).toEqual([spot])
    expect(withSpotToggled(written, spot)).toBe('右脚大脚趾外侧的水泡')
  }
})

test('a place in the runner’s own words is marked, and struck out by a press', () => {
  const [spot] = spotsIn('右膝外侧')
  expect(spot).toMatchObject({ region: 'KNEE', side: 'RIGHT' })
  expect(withSpotToggled('右膝外侧、腰', spot!)).toBe('腰')
})
