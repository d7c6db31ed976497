import { readStored, writeStored } from '@/lib/storage'
// Loaded here, because the landing page and the app both need it
import '@/ui/coach/paints.css'
// These animations begin with the first paint.
import './landing/scenes/enter.css'

const OPENS_FOR_KEY = 'strivon:opens-for'

/** Whether a runner was signed in on this device when the page was last used. */
export const wasSignedInLast = () => readStored(OPENS_FOR_KEY) === 'runner'
export const rememberSignedIn = (isRunner: boolean) => writeStored(OPENS_FOR_KEY, isRunner ? 'runner' : null)

type FirstFrame = HTMLElement & { pressed?: HTMLElement[] }

function press(button: HTMLElement | undefined) {
  // Tabs only react to this event.
  button?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))
  button?.click()
}

/**
 * The built page contains a first frame: what the app is going to show, drawn before its code has loaded
 * (`scripts/page/draw-frames.ts`). People can already type and press buttons there. Call this when the real page is
 * mounted: it repeats their input in the page and removes the frame.
 */
export function replaceFirstFrame() {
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
  // All of them began with the first paint. Finished ones have stopped at their end, so the largest time counts.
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
    // A restored draft comes before what was typed in the first frame.
    field.value = [field.value, old.value].filter(Boolean).join('\n')
    field.dispatchEvent(new Event('input', { bubbles: true }))
  }
  const focused = frame.contains(document.activeElement) ? sameIn(document.activeElement!) : null
  frame.remove()
  focused?.focus({ preventScroll: true })
  // The page's views are only mounted a moment later.
  frame.pressed?.forEach((button) => setTimeout(() => press(sameIn(button))))
}
