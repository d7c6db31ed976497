import type { InjectionKey } from 'vue'

/** Moves the page so far that what a card is about stands above it. */
export const IN_SIGHT: InjectionKey<(card: HTMLElement) => void> = Symbol('in-sight')

/** The text is only a part of what is on the screen: its cards stand below it, and not over the page. */
export const IN_TEXT: InjectionKey<boolean> = Symbol('in-text')
