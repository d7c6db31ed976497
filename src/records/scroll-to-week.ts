import { nextTick, type Ref } from 'vue'
import type { DateKey } from '@/lib/api/records'

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))
const CALM_FRAMES = 20
const MOST_FRAMES = 600

const HANDS = ['wheel', 'touchstart', 'pointerdown', 'keydown'] as const

/**
 * Brings a week to the top and keeps it there until everything around it is read and drawn, which moves it meanwhile.
 * Whoever scrolls in between takes over.
 */
export async function scrollToWeek(
  monday: DateKey,
  blockKey: DateKey | undefined,
  isLoading: Readonly<Ref<boolean>>,
) {
  let isTakenOver = false
  const takeOver = () => {
    isTakenOver = true
  }
  for (const hand of HANDS) window.addEventListener(hand, takeOver, { once: true, passive: true })

  await nextTick()
  let place = NaN
  for (let frame = 0, calm = 0; frame < MOST_FRAMES && calm < CALM_FRAMES && !isTakenOver; frame += 1) {
    // Without a heading its block is not drawn yet, and the way leads there first.
    const week = document.querySelector(`[data-week-key="${monday}"]`)
    const target = week ?? document.querySelector(`[data-weeks-from="${blockKey}"]`)
    target?.scrollIntoView({ block: 'start', behavior: 'instant' })
    const { top = 0 } = target?.getBoundingClientRect() ?? {}
    const hasMoved = top + window.scrollY !== place
    place = top + window.scrollY
    calm = hasMoved || isLoading.value ? 0 : calm + 1
    await nextFrame()
  }
  for (const hand of HANDS) window.removeEventListener(hand, takeOver)
}
