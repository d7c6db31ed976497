import type { DateKey } from '@/lib/time'
import { pageScrollY } from '@/lib/host/layers'
import { blockAt } from '@/training/reading'

/** Where in the list of weeks today stands, and any other week: by how much the page must scroll to show it. */

/** What stays at the top while the list scrolls marks itself with `data-pinned`. */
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
 * The first screen tells what there is to run today and how this week was. Where it can't hold all that is planned
 * besides, it begins with the nearest planned day; the rest of the future is a flick away.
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

/** A week without entries has no heading; the one before it stands there. One that is not read yet has its place. */
export function distanceToWeek(monday: DateKey): number | null {
  const block = document.querySelector(`[data-weeks-from="${blockAt(monday).dateFrom}"]`)
  const weeks = Array.from(block?.querySelectorAll<HTMLElement>('[data-week-key]') ?? [])
  const target = weeks.find(({ dataset }) => dataset.weekKey! <= monday) ?? block
  return target && distanceTo(target)
}

/** The week that an element of the list belongs to; null from today on */
export function weekAt(element: Element): DateKey | null {
  const week = element.closest<HTMLElement>('[data-week-key]')?.dataset.weekKey
  return week ?? element.closest<HTMLElement>('[data-weeks-from]')?.dataset.weeksFrom ?? null
}
