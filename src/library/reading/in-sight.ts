import type { InjectionKey } from 'vue'

/** Moves the page so far that what a card is about stands above it. */
export const IN_SIGHT: InjectionKey<(card: HTMLElement) => void> = Symbol('in-sight')
