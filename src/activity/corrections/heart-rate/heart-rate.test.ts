/*
 * Checks how stretches of a run are typed, merged and derived from laps, how the heart rate within
 * them is corrected, and how corrections and suspicions are read and put into words. The functions
 * are called directly with small inputs, and stretch builds the windows that nearly all of the
 * tests share.
 */
import { expect, test } from 'vitest'
import { correctedHeartRate } from './corrected-heart-rate'
import {
  bpmChangeText,
  correctionWindowsText,
  formatCorrectionOffset,
  readHeartRateCorrection,
  suspectedCorrectionWindows,
  suspectedHeartRateText,
} from './texts'
import { lapTimeWindows, mergeCorrectionWindows, parseCorrectionWindow } from './windows'

const stretch = (fromSecond: number, toSecond: number) => ({ fromSecond, toSecond })

// An empty field counts as 0, so "22:" is 22:00, but a lone "22" has no minutes and is refused.
// Minutes must stay below 60 even without hours, which rules out 75:00.
test.each<[string, ReturnType<typeof parseCorrectionWindow>]>([
  ['22:00-34:45', stretch(1320, 2085)],
  ['22:00 ~ 34:45', stretch(1320, 2085)],
  ['22:–34:45', stretch(1320, 2085)],
  ['22：00－34：45', stretch(1320, 2085)],
  ['1:05:00-1:10:30', stretch(3900, 4230)],
  ['', null],
  ['22:00', null],
  ['75:00-80:00', null],
  ['22:60-23:00', null],
  ['34:45-22:00', null],
  ['22:00-22:00', null],
  ['1:00-2:00-3:00', null],
  ['22-23', null],
])('a stretch typed as "%s" is read as %o', (text, expected) => {
  expect(parseCorrectionWindow(text)).toEqual(expected)
})

test('stretches that touch or overlap are merged, and empty ones are dropped', () => {
  // In order, 100 lies within 60–120, and 200 is just where the merged stretch ends, so all three
  // become 60–260.
  const all = [stretch(200, 260), stretch(60, 120), stretch(100, 200), stretch(300, 300)]
  expect(mergeCorrectionWindows(all)).toEqual([stretch(60, 260)])
})

test('laps get start and end times only if those of all laps are known', () => {
  const last = { startTime: '2026-12-18T08:05:00Z', totalElapsedTimeSeconds: 300 }
  // This lap has no duration because it isn't needed: a lap ends where the next one starts, and
  // only the last one needs its own duration.
  const first = { startTime: '2026-12-18T08:00:00Z' }
  expect(lapTimeWindows([first, last])).toEqual([
    { lapNumber: 1, ...stretch(0, 300) },
    { lapNumber: 2, ...stretch(300, 600) },
  ])
  // In turn: no laps, two laps with the same start, a lap without a time, and laps in the wrong
  // order.
  for (const laps of [[], [first, first], [first, {}], [last, first]]) expect(lapTimeWindows(laps)).toBeNull()
})

test('in a corrected stretch the heart rate changes evenly from the value before it to the one after it', () => {
  const seconds = Float64Array.from({ length: 200 }, (_, second) => second)
  const heartRate = seconds.map((second) => (second < 100 ? 140 : second < 150 ? 176 : 150))
  const repaired = correctedHeartRate(seconds, heartRate, [stretch(100, 150)])
  // The averages are 140 for seconds 70 to 99 and 150 for 150 to 179. Halfway, at 125, that gives
  // 140 + 10 × 25 / 50 = 145. Second 150 is no longer part of the window.
  expect([99, 100, 125, 150].map((second) => repaired[second])).toEqual([NaN, 140, 145, NaN])
  // A window over the whole run leaves no samples to average on either side, so nothing can be
  // repaired.
  expect(correctedHeartRate(seconds, heartRate, [stretch(0, 200)]).every(Number.isNaN)).toBe(true)
})

test('a corrected stretch is shown with its times since the start, or as the coach wrote them', () => {
  expect([0, 59.5, 3599, 3725, -5, null].map(formatCorrectionOffset)).toEqual([
    '0:00',
    '1:00',
    '59:59',
    '1:02:05',
    '0:00',
    '0:00',
  ])
  // The start is taken as written, while the empty end falls back to second 2490, which is 41:30.
  const written = { ...stretch(2400, 2490), from: '40:00', to: '' }
  expect(correctionWindowsText([stretch(1320, 2085), written])).toBe('开跑后 22:00–34:45、40:00–41:30')
  expect(bpmChangeText(92.5, 0)).toBe('93 → -')
})

test('a single suspicious stretch is explained with its heart rate, and none is reported once a correction exists', () => {
  const suspect = { ...stretch(0, 60), heartRate: 176, stepRate: 175, referenceHeartRate: 145 }
  expect(suspectedHeartRateText([suspect])).toContain('约 176（贴近步频 175），同配速参考心率约 145')
  expect(suspectedHeartRateText([suspect, suspect])).toContain('配速未变但心率贴着步频走高')
  const state = { eligible: true, applied: false, suspected: [suspect] }
  // The unknown author becomes null, the windows without a length or without numbers are dropped,
  // and correctedSeconds wins over excludedSeconds.
  const marker = readHeartRateCorrection({
    heartRateCorrection: {
      correctionId: '7',
      createdBy: 'ROBOT',
      windows: [stretch(0, 60), stretch(9, 9), {}],
      correctedSeconds: 95,
      excludedSeconds: 80,
    },
  })
  expect(marker).toEqual({ correctionId: 7, windows: [stretch(0, 60)], excludedSeconds: 95, createdBy: null })
  expect(suspectedCorrectionWindows(state, null)).toEqual([suspect])
  expect(suspectedCorrectionWindows(state, marker)).toEqual([])
})
