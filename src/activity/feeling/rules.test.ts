/*
 * Checks the rules behind the feedback form without a service or a mounted component: when a run
 * is asked about, how many questions follow, how the run is described, and how painful places pass
 * between text, list and body map. The place tests go through the same text field that the form
 * keeps, so splitting and joining are covered too.
 */
import { expect, test } from 'vitest'
import { SPOT_TARGETS } from '@/training/body/spots'
import { feedbackFormOf, feedbackFromForm } from './answers'
import { FEEDBACK_STEPS, nextFeedbackStep, runPhrase, shouldPromptFeedback } from './guide'
import { painSpotsOf, withSpotToggled } from './pain-spots'

/**
 * The date counts as it is written, so the late hour and the offset don't move the run to another
 * day.
 */
const run = { promptEnabled: true, feedbackExists: false, startTime: '2024-05-01T23:40:00+08:00' }
test.each([
  ['is asked on the day of the run', run, '2024-05-01', true],
  ['is still asked two days later', run, '2024-05-03', true],
  ['isn’t asked three days later', run, '2024-05-04', false],
  ['isn’t asked on the day before the run', run, '2024-04-30', false],
  ['isn’t asked after giving feedback', { ...run, feedbackExists: true }, '2024-05-01', false],
  ['isn’t asked after switching the questions off', { ...run, promptEnabled: false }, '2024-05-01', false],
  ['isn’t asked if the run’s date can’t be read', { ...run, startTime: '01/05/2024' }, '2024-05-01', false],
])('how a run felt: the runner %s', (_, prompt, today, isAsked) => {
  expect(shouldPromptFeedback(prompt, today)).toBe(isAsked)
})

test('the guide has three questions, or seven if something hurts', () => {
  // Counts the steps that have a successor, plus the last one. Without pain only the first two
  // have one, which gives 3, as the pain details lie beyond the shortened list.
  const questionCount = (painPresent: boolean | null) =>
    FEEDBACK_STEPS.filter((step) => nextFeedbackStep(step, { painPresent }) !== null).length + 1
  expect([questionCount(null), questionCount(false), questionCount(true)]).toEqual([3, 3, 7])
})

test.each([
  [{ startTime: '2024-05-01T07:12:00+08:00', name: ' 晨跑 ', distanceKm: 10 }, '07:12 晨跑，10.0 公里'],
  [{ name: '', activityType: 'STRENGTH', distanceKm: 0 }, '力量训练'],
  [{}, '训练'],
])('the question describes the activity %o as %s', (prompt, phrase) => expect(runPhrase(prompt)).toBe(phrase))

test('painful places are sent as a list, and only if the runner says that something hurts', () => {
  // The places mix three separators and leave an empty piece between two of them, which must not
  // become a place.
  const form = {
    ...feedbackFormOf(),
    painPresent: true,
    painPlaces: '左膝，右踝、, 腰',
    painSeverity: 2,
    note: ' ',
  }
  expect(feedbackFromForm(form)).toMatchObject({
    painLocations: ['左膝', '右踝', '腰'],
    painSeverity: 2,
    note: null,
  })
  // An unanswered pain question drops the details just as a no does.
  for (const painPresent of [false, null]) {
    expect(feedbackFromForm({ ...form, painPresent })).toMatchObject({
      painPresent,
      painLocations: null,
      painSeverity: null,
    })
  }
})

test('pressing a spot on the body map adds its name to the painful places, and pressing it again removes the name', () => {
  for (const { name, spot } of Object.values(SPOT_TARGETS).flat()) {
    // The blister matches no spot on the map, so toggling must leave these words alone.
    const written = withSpotToggled('右脚大脚趾外侧的水泡', spot)
    expect(written).toBe(`右脚大脚趾外侧的水泡、${name}`)
    expect(painSpotsOf(name)).toEqual([spot])
    expect(withSpotToggled(written, spot)).toBe('右脚大脚趾外侧的水泡')
  }
})

test('a place in the runner’s own words is marked on the body map, and removed by pressing it there', () => {
  // This isn't the name of a target, so the spot is found from the words.
  const [spot] = painSpotsOf('右膝外侧')
  expect(spot).toMatchObject({ region: 'KNEE', side: 'RIGHT' })
  // Removes the runner's whole phrase instead of adding the spot's own name beside it.
  expect(withSpotToggled('右膝外侧、腰', spot!)).toBe('腰')
})
