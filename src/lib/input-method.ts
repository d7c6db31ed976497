/**
 * Whether the key belongs to a word that is still being composed. For the key that completes the word, Safari only says
 * so with the code 229.
 */
export const isForInputMethod = ({ isComposing, keyCode }: KeyboardEvent) => isComposing || keyCode === 229

/** Escape can cancel a composed word. Dialogs and panels mustn't see the key then, or they would close. */
export function keepEscapeForInputMethod() {
  const keep = (event: KeyboardEvent) => {
    if (event.key === 'Escape' && isForInputMethod(event)) event.stopImmediatePropagation()
  }
  addEventListener('keydown', keep, { capture: true })
}
