/*
 * The mounted picture is operated as a runner would: plans are pressed and sent, and the slider is
 * moved by keyboard. The data sits in a ref, so a test can replace it while the picture is open.
 */
import { expect, test } from 'vitest'
import { ref } from 'vue'
import { mountPicture } from '../../../tests/support/picture.ts'
import FormForecastVisual from './FormForecastVisual.vue'

/**
 * Thirty days of November. Fatigue is given as text, which must be read as a number, and is
 * missing on index 12, 13 November.
 */
const history = Array.from({ length: 30 }, (_, day) => ({
  date: `2026-11-${String(day + 1).padStart(2, '0')}`,
  ctl: 60,
  atl: day === 12 ? null : '75',
}))

function openForecast(raceDate?: string) {
  const data = ref<Record<string, unknown>>({
    headline: '起跑时正新鲜',
    history,
    weekly: Array(7).fill(90),
    horizonDays: 20,
    raceDate,
  })
  return { ...mountPicture(FormForecastVisual, 'form_forecast', data), data }
}

test('the taper that the runner chooses is sent to the coach', async () => {
  const { page, press, sent, data } = openForecast('2026-12-20')
  const chosen = () => page.get('[aria-pressed=true]').text()
  expect(chosen()).toContain('标准养新鲜')

  // The race is 20 days away, but this taper lasts at most 14 days; a cut of 60% leaves 40%.
  await press('彻底排疲劳')
  expect(page.text()).toMatch(/彻底排疲劳 · .*赛前最后 14 天负荷降至 40%，比赛日 12月20日状态/s)
  await press('按「彻底排疲劳」调赛前课表')
  expect(sent).toEqual([expect.stringMatching(/^按「彻底排疲劳」（赛前最后 14 天减 60%/)])
  expect(page.text()).toContain('已发 Orv教练 · 见下方')

  // Another plan can be sent at once, and stays chosen when new data recommends it, too.
  await press('稳健保体能')
  expect(page.text()).not.toContain('已发')
  // With so little load, the form without a taper ends clearly positive, so the recommendation
  // moves from the standard plan to this one.
  data.value = { ...data.value, weekly: Array(7).fill(30) }
  await page.vm.$nextTick()
  expect(chosen()).toContain('稳健保体能')
})

test('the day under the cursor is described, even if it has no value', async () => {
  const { page } = openForecast()
  const slider = page.get('[role=slider]')
  await slider.trigger('keydown', { key: 'Home' })
  expect(page.text()).toContain('11月1日 · 状态 −15体能 60，疲劳 75')
  await slider.trigger('keydown', { key: 'End' })
  expect(page.text()).toMatch(/12月20日 · 预计状态 −?\d+/)
  expect(slider.attributes('aria-valuetext')).toContain('预计状态')
  // The keys add up to index 12, the day without fatigue.
  for (const key of ['Home', 'PageUp', 'ArrowRight', 'ArrowRight']) await slider.trigger('keydown', { key })
  expect(page.text()).toContain('11月13日 · 暂无')
})
