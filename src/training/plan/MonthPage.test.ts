/*
 * Mounts the month page with a chosen day two months before the earliest one and checks which day
 * can be pressed and focused first.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import MonthPage from './MonthPage.vue'

test('if the chosen day lies before the first possible one, the month of that one is shown', () => {
  const today = '2026-12-03'
  const page = mount(MonthPage, { props: { chosen: '2026-10-05', today, earliest: today } })
  expect(page.get('button:not(:disabled)[data-day]').attributes('data-day')).toBe(today)
  expect(page.get('[data-first-focus]').attributes('data-day')).toBe(today)
})
