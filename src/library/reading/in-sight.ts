import { provide, type InjectionKey, type Ref } from 'vue'
import { prefersReducedMotion } from '@/lib/motion'

/** Moves the page so far that what a card is about stands above it. */
export const IN_SIGHT: InjectionKey<(card: HTMLElement) => void> = Symbol('in-sight')

/** The text is only a part of what is on the screen: its cards stand below it, and not over the page. */
export const IN_TEXT: InjectionKey<boolean> = Symbol('in-text')

const GAP = 20

/** For the text around the cards. `hold` takes the words that the next one is about. */
export function provideSight(
  text: Ref<HTMLElement | null>,
  isInText: boolean,
  /** Some card is open. */
  isSpokenOf: () => boolean,
) {
  const page = () => text.value!.closest('[data-page]')!
  let wordsEnd = 0
  provide(IN_TEXT, isInText)
  provide(IN_SIGHT, (card) => {
    if (isInText) return card.scrollIntoView({ block: 'nearest' })
    if (!isSpokenOf()) return
    const covered = wordsEnd - page().scrollTop + GAP - card.offsetTop
    if (covered > 0)
      page().scrollBy({ top: covered, behavior: prefersReducedMotion() ? 'instant' : 'smooth' })
  })
  return {
    hold({ bottom }: DOMRect) {
      if (!isInText) wordsEnd = page().scrollTop + bottom
    },
  }
}
