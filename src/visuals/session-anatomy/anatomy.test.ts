/*
 * Checks the calculations behind the session drawing with made-up kilometres, reps and heart
 * rates. Records go through `readAnatomy` first, and its result is handed to the plot and text
 * functions, so reading and drawing are tested together; only `heartScale` gets its points
 * directly.
 */
import { expect, test } from 'vitest'
import { heartScale, readAnatomy, repBars, repReading, splitPlot, splitReading } from './anatomy'

/**
 * Each split is one whole kilometre, so its seconds equal its pace.
 */
const kilometres = (...paces: number[]) =>
  paces.map((pace, column) => ({ index: column + 1, pace, seconds: pace }))

test('a kilometre with a stop doesn’t count in the average of its half, and doesn’t shift the heart rate of other kilometres', () => {
  const anatomy = readAnatomy({
    mode: 'km',
    splits: kilometres(240, 242, 241, 450, 243),
    hr: [
      [0, 100],
      [120, 140],
      [null, null],
      [948, 150],
      [1300, 145],
      [9999, 90],
    ],
  })
  // The median is 242, so the limit is 1.25 × 242 = 302.5 seconds, and only 450 exceeds it.
  expect([...anatomy.outliers]).toEqual([4])
  // Without the fourth kilometre, 240 and 242 average 241, and 241 and 243 average 242.
  expect(anatomy.halves).toEqual({ first: 241, second: 242, secondStartsAt: 3 })
  const { bars, heart } = splitPlot(anatomy)
  expect(bars.map(({ isOutlier }) => isOutlier)).toEqual([false, false, false, true, false])
  // The fourth kilometre starts at 723 seconds and takes 450, so second 948 is its middle, 3.5. A
  // sample without a time stays at the previous one as a break, and one after the last kilometre
  // goes to the right edge without a value.
  expect(heart).toEqual([
    [0, 100],
    [0.5, 140],
    [0.5, null],
    [3.5, 150],
    [4 + 127 / 243, 145],
    [5, null],
  ])
  expect(splitReading(anatomy.splits[3]!, anatomy.outliers).text).toBe(
    '用时 7:30。显著偏慢（停下或失真），未计入前后半程。',
  )
})

test('a slightly slower kilometre isn’t taken for a stop, and among three kilometres none is', () => {
  // The limit here is 375 seconds, the larger of 1.25 × 300 and 300 + 45.
  expect(readAnatomy({ splits: kilometres(300, 300, 300, 330) }).outliers.size).toBe(0)
  expect(readAnatomy({ splits: kilometres(300, 300, 600) }).outliers.size).toBe(0)
})

test('the slower a rep is than the first, the redder its bar; its text only mentions what was measured', () => {
  const { isReps, reps } = readAnatomy({
    reps: [240, 242, 243, 249, 251, undefined].map((pace, index) => ({
      n: index + 1,
      pace,
      recoveryDrop: 30,
    })),
  })
  expect(isReps).toBe(true)
  // The gaps to the first rep are 0, 2, 3, 9 and 11 seconds; a gap of exactly 2 still has the
  // first colour. The sixth rep has no pace and so no bar.
  expect(repBars(reps).map(({ color }) => color.replace('fill-intensity-', ''))).toEqual([
    'threshold',
    'threshold',
    'critical',
    'interval',
    'speed',
  ])
  expect(repReading({ ...reps[5]!, recoverySeconds: 90 })).toEqual({
    title: '第 6 组',
    text: '之后 1.5 分钟降了 30 次。',
  })
})

test('a label that the heart rate would cross is below its line, and never shares the space between two lines with another label', () => {
  const labelsBelow = (last: number) =>
    heartScale([
      [0, 60],
      [1, 205],
      [2, last],
    ]).lines.flatMap(({ at, isLabelBelow }) => (isLabelBelow ? at : []))
  // The lines are at 120, 160 and 200. A last value of 130 is less than 30 above 120 and would
  // cross that label, while 155 is far enough away. At 165 the label of 160 moves below its line,
  // and that of 120 follows.
  expect([110, 130, 155, 165, 195, 205].map(labelsBelow)).toEqual([
    [],
    [120],
    [],
    [120, 160],
    [],
    [120, 160, 200],
  ])
})
