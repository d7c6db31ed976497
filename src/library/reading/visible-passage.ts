import { provide, type InjectionKey, type Ref } from 'vue'
import { prefersReducedMotion } from '@/lib/motion'

/** Scrolls the page so that a card doesn't cover its passage. A card below the text is scrolled into view instead. */
export const SCROLL_TO_PASSAGE: InjectionKey<(card: HTMLElement) => void> = Symbol('in-sight')

/** True if the text is only a part of the page: its cards then open below it instead of over the page */
export const CARDS_OPEN_BELOW: InjectionKey<boolean> = Symbol('in-text')

const GAP = 20

/**
 * Call it in the component that opens the cards, and `setPassage` with the passage's position before each card opens.
 */
export function keepPassageVisible(
  text: Ref<HTMLElement | null>,
  isInText: boolean,
  /** Whether a card about the passage is open */
  hasOpenCard: () => boolean,
) {
  const page = () => text.value!.closest('[data-page]')!
  let wordsEnd = 0
  provide(CARDS_OPEN_BELOW, isInText)
  provide(SCROLL_TO_PASSAGE, (card) => {
    if (isInText) return card.scrollIntoView({ block: 'nearest' })
    if (!hasOpenCard()) return
    const covered = wordsEnd - page().scrollTop + GAP - card.offsetTop
    if (covered > 0)
      page().scrollBy({ top: covered, behavior: prefersReducedMotion() ? 'instant' : 'smooth' })
  })
  return {
    setPassage({ bottom }: DOMRect) {
      if (!isInText) wordsEnd = page().scrollTop + bottom
    },
  }
}
