/*
 * Follows race data from parsing through the plot to the mounted picture and the questions it
 * sends. The splits are shared, and each test changes only a copy of them. The last test depends
 * on its order, because every press or key changes what the next question is about.
 */
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { mountPicture } from '../../../tests/support/picture.ts'
import { racePlot, readRace } from './race'
import RaceDebriefVisual from './RaceDebriefVisual.vue'

/**
 * Seconds equal the pace, as if each split were one kilometre long.
 */
const splitsOf = (...paces: number[]) =>
  paces.map((pace, column) => ({ index: column + 1, pace, seconds: pace, avgHr: 160 + column }))
const fastStart = splitsOf(290, 292, 291, 293, 292, 300, 305, 312, 318, 320)

test('partial splits don’t count, and a race in laps is compared with its own average', () => {
  const race = readRace({
    splits: [...fastStart, { index: 11, pace: 200, partial: true }],
    predictedPace: '300',
  })
  // The predicted pace is accepted as text.
  expect(race).toMatchObject({ isFastStart: true, reference: 300, referenceName: '赛前预测', early: 5 })
  expect(race.splits).toHaveLength(10)
  const laps = readRace({ splits: splitsOf(240, 250), splitUnit: 'lap', predictedPace: 300 })
  expect(laps).toMatchObject({ reference: 245, referenceName: '全程平均', early: 1 })
})

test('the ring around the worst split includes the slow ones next to it, and the heart rate has a gap where none was measured', () => {
  const splits = fastStart.map((split) => (split.index === 3 ? { ...split, avgHr: 0 } : split))
  const plot = racePlot(readRace({ splits, predictedPace: 300, wallSplit: 10 }), null)
  // Split 8 begins at kilometre 7, so the ring holds 312, 318 and 320 but not 305.
  expect(plot.ring).toEqual({ from: 7, to: 10, slowest: 320 })
  // Points lie in the middle of their splits, and a heart rate of 0 counts as not measured.
  expect(plot.heart?.slice(1, 4)).toEqual([
    [1.5, 161],
    [2.5, null],
    [3.5, 163],
  ])
})

test('the coach is asked about the split or the slower start that the runner chose last, or else about the whole race', async () => {
  const data = ref<Record<string, unknown>>({
    splits: fastStart,
    predictedPace: 300,
    totalSeconds: 3013,
    wallSplit: 9,
  })
  const { page, press, sent } = mountPicture(RaceDebriefVisual, 'race_debrief', data)
  expect(page.text()).toContain('第 9 公里 · 5:18/公里（掉速最明显）比赛前预测慢 18 秒/km，心率 168。')

  await press('前 5 公里慢 5 秒')
  // 3013 seconds less 15 is 2998, or 49:58.
  expect(page.text()).toMatch(/估算完赛 49:58.*预计快 15 秒/s)
  await press('按前 5 公里慢 5 秒问')
  expect(sent[0]).toContain('每公里压慢 5 秒，估算完赛 49:58')

  // Home moves the choice to the first split, which then replaces the slower start as the subject.
  await page.get('[role=slider]').trigger('keydown', { key: 'Home' })
  await page.get('[role=slider]').trigger('keyup', { key: 'Home' })
  await press('复盘第 1 公里')
  expect(sent[1]).toContain('第 1 公里（配速 4:50/公里，心率 160）')

  // Four even splits leave no fast start to correct, so the question falls back to the whole race.
  data.value = { ...data.value, splits: splitsOf(300, 300, 300, 300), wallSplit: undefined }
  await page.vm.$nextTick()
  expect(page.text()).not.toContain('估算完赛')
  await press('总结下场配速策略')
  expect(sent[2]).toContain('总结这场比赛的节奏分配')
})
