/*
 * Feeds small records through `readReadiness` and checks what the reader would see: the score with
 * its band and confidence, the wording of a deviation, and the nights of a metric. The last test
 * follows one metric from its raw series to the shown days, the date label and the text for a
 * chosen night.
 */
import { expect, test } from 'vitest'
import {
  deviationText,
  nightDateText,
  nightReading,
  nightsShown,
  nightState,
  readReadiness,
} from './readiness'

const scoreOf = (readiness: Record<string, unknown>) => readReadiness({ readiness }).score

// The band is cut off at 100, so 99 ± 10 is 11 wide. A band without width is still drawn 4 wide,
// and moved left to 96 to end at 100.
test.each([
  [{ score: 87.6, bandHalfWidth: 6.4 }, [88, 82, 94, 82, 12]],
  [{ score: 99, bandHalfWidth: 10 }, [99, 89, 100, 89, 11]],
  [{ score: 100, bandHalfWidth: 0 }, [100, 100, 100, 96, 4]],
])('the score in %o is shown with its margin of error', (readiness, [value, low, high, left, width]) => {
  expect(scoreOf(readiness)).toMatchObject({ value, band: { low, high, left, width } })
})

// A recognised level wins over the missing wearable. Without a score the whole result is null,
// whatever the confidence.
test.each([
  [{ confidenceLevel: ' high ' }, '把握较高'],
  [{ confidenceLevel: 'new', missingWearable: true }, '摸底中'],
  [{}, '把握待校准'],
])('the confidence in a score with %o is called %s', (told, confidence) => {
  expect(scoreOf({ score: 70, ...told })?.confidence).toBe(confidence)
  expect(scoreOf({ score: null, ...told })).toBeNull()
})

// The state is judged before rounding: −1.01 is already beyond −1, though it is printed as −1.0σ.
test.each([
  [null, '未采集', '未采集'],
  [-1.01, '偏离常态', '−1.0σ'],
  [-0.6, '略偏常态', '−0.6σ'],
  [0.04, '常态带内', '0.0σ'],
  [1.4, '常态带外', '+1.4σ'],
])('if the deviation is %s, the night is called %s', (z, state, text) => {
  expect([nightState(z).text, deviationText(z)]).toEqual([state, text])
})

test('nights without a measurement are gaps, and a value from an earlier day names that day', () => {
  const { metrics, today } = readReadiness({
    today: '2026-12-24T07:00',
    metrics: [
      {
        key: 'sleep',
        label: '睡眠',
        unit: '小时',
        todayDate: '2026-12-23',
        mean: 7.2,
        sd: 0.5,
        series: [
          { date: '2026-11-02', value: 7 },
          { date: '2026-12-21', value: '6.4', z: -1.6 },
          { date: '2026-12-22', value: null },
          { date: '2026-12-23', value: 7.5, z: 0.6 },
        ],
        source: '高驰',
      },
    ],
  })
  const [sleep] = metrics
  // The last four days are 21 to 24 December. The null of the 22nd and the absent 24th both become
  // gaps.
  expect(
    nightsShown(sleep!, today)
      .slice(-4)
      .map((night) => night?.value),
  ).toEqual([6.4, undefined, 7.5, undefined])
  // The window begins on 27 November, so the night of 2 November falls outside it.
  expect(nightsShown(sleep!, today).filter(Boolean)).toHaveLength(2)
  expect(nightDateText(sleep!, today)).toBe('昨天')
  expect(nightDateText({ ...sleep!, todayDate: '2026-12-21' }, today)).toBe('12月21日')
  // The usual range is 7.2 ± 0.5, and z = −1.6 is below −1.
  expect(nightReading(sleep!, '2026-12-21')).toEqual({
    title: '12月21日 · 睡眠 6.4 小时',
    text: '个人常态 6.7–7.7，当日偏离常态（高驰）。',
  })
})
