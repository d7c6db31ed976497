import { readStored, writeStored } from '@/lib/storage'
// Visitors and runners both meet the coach at once: kept in one of their files, each would fetch the other's.
import '@/ui/coach/paints.css'
// What moves there begins with the first paint.
import './landing/scenes/enter.css'

/**
 * The built page shows what the program is going to show before the program is there (`scripts/page/draw-frames.ts`).
 * Whoever waits may already write and press: the program's own page takes that over with the place.
 */
const OPENS_FOR_KEY = 'strivon:opens-for'

/** Whether a runner was signed in on this device when the page was last used. */
export const opensForRunner = () => readStored(OPENS_FOR_KEY) === 'runner'
export const rememberWhoOpens = (isRunner: boolean) => writeStored(OPENS_FOR_KEY, isRunner ? 'runner' : null)

type FirstFrame = HTMLElement & { pressed?: HTMLElement[] }

/** To be called when the page that belongs here has been mounted. */
export function takeFirstFramesPlace() {
  const frame: FirstFrame | null = document.querySelector('#first-frame')
  const page = document.querySelector('#app')
  if (!frame || !page) return
  const sameIn = (old: Element) =>
    [...page.querySelectorAll<HTMLElement>(old.tagName)].find(
      (element) =>
        element.textContent === old.textContent &&
        ['aria-label', 'type'].every((name) => element.getAttribute(name) === old.getAttribute(name)),
    )

  const moving = page.getAnimations?.({ subtree: true })
  const begun = frame.getAnimations?.({ subtree: true }) ?? []
  // They began together, with the first paint; what has ended stands still at its end.
  const sinceThen = Math.max(...begun.map(({ currentTime }) => Number(currentTime)))
  begun.forEach((_, index) => {
    if (moving[index]) moving[index].currentTime = sinceThen
  })
  for (const old of frame.querySelectorAll('input')) {
    const field = sameIn(old) as HTMLInputElement | undefined
    if (field && field.checked !== old.checked) field.click()
    if (!field || !old.value || field.value === old.value) continue
    field.value = old.value
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  for (const old of frame.querySelectorAll('textarea')) {
    const field = sameIn(old) as HTMLTextAreaElement | undefined
    if (!field || !old.value) continue
    // What was kept from before stays in front.
    field.value = [field.value, old.value].filter(Boolean).join('\n')
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  const focused = frame.contains(document.activeElement) ? sameIn(document.activeElement!) : null
  frame.remove()
  focused?.focus({ preventScroll: true })
  // The views of a page come a moment after it.
  frame.pressed?.forEach((button) => setTimeout(() => sameIn(button)?.click()))
}
