import type { DateKey } from '@/lib/time'
import { pageScrollY } from '@/lib/host/layers'
import { trainingBlockAt } from '@/training/reading'

/** By how much the page must scroll to show today, or another week of the list. */

/** Elements that stay at the top while the list scrolls have `data-pinned`. */
const topOfList = () =>
  Math.max(0, ...Array.from(document.querySelectorAll('[data-pinned]'), (pinned) => bottomOf(pinned)))
const bottomOf = (element: Element) => element.getBoundingClientRect().bottom
const bottomOfScreen = () =>
  document.querySelector('[data-bottom-bar]')?.getBoundingClientRect().top || window.innerHeight

const distanceTo = (element: Element) => element.getBoundingClientRect().top - topOfList()
const isDrawn = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement && element.offsetHeight > 0

const weekSelector = (monday: DateKey) => `[data-week-key="${monday}"]`

/**
 * The first screen shows today and this week. If the plans above leave no room for both, it begins with the next
 * planned day, or else with today, and later plans are reached by scrolling up.
 */
export function distanceToToday(thisMonday: DateKey): number {
  const today = document.querySelector('[data-today]')
  const week = document.querySelector(weekSelector(thisMonday))
  const nextDay = Array.from(document.querySelectorAll('[data-next-day]')).at(-1) ?? null
  const first = [nextDay, today].find(isDrawn)
  const last = [week, today].find(isDrawn)
  const isOnFirstScreen = !first || !last || bottomOf(last) + pageScrollY() <= bottomOfScreen()
  return isOnFirstScreen ? -pageScrollY() : distanceTo(first)
}

/**
 * Weeks without entries aren't drawn. For them this is the distance to the next older week of their block, or else to
 * the top of the block; null if the list has no such block.
 */
export function distanceToWeek(monday: DateKey): number | null {
  const block = document.querySelector(`[data-weeks-from="${trainingBlockAt(monday).dateFrom}"]`)
  const weeks = Array.from(block?.querySelectorAll<HTMLElement>('[data-week-key]') ?? [])
  const target = weeks.find(({ dataset }) => dataset.weekKey! <= monday) ?? block
  return target && distanceTo(target)
}

/**
 * The week that an element of the list belongs to, or the oldest week of its block if it belongs to none. Null outside
 * of the blocks, as in today's line and the plans above it.
 */
export function weekOfElement(element: Element): DateKey | null {
  const week = element.closest<HTMLElement>('[data-week-key]')?.dataset.weekKey
  return week ?? element.closest<HTMLElement>('[data-weeks-from]')?.dataset.weeksFrom ?? null
}
