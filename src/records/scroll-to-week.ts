import { nextTick, type Ref } from 'vue'
import type { DateKey } from '@/lib/time'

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
  const listening = new AbortController()
  const { signal } = listening
  for (const hand of HANDS) {
    window.addEventListener(hand, () => listening.abort(), { signal, passive: true })
  }

  await nextTick()
  let place = NaN
  for (let frame = 0, calm = 0; frame < MOST_FRAMES && calm < CALM_FRAMES && !signal.aborted; frame += 1) {
    // A week without entries has no heading; the one before it stands there. A block that is not drawn has none at all.
    const block = document.querySelector(`[data-weeks-from="${blockKey}"]`)
    const weeks = block?.querySelectorAll<HTMLElement>('[data-week-key]') ?? []
    const target = Array.from(weeks).find(({ dataset }) => dataset.weekKey! <= monday) ?? block
    target?.scrollIntoView({ block: 'start', behavior: 'instant' })
    const { top = 0 } = target?.getBoundingClientRect() ?? {}
    const hasMoved = top + window.scrollY !== place
    place = top + window.scrollY
    calm = hasMoved || isLoading.value ? 0 : calm + 1
    await nextFrame()
  }
  listening.abort()
}
