/**
 * Whether the key belongs to a word that is still being composed. For the key that completes the word, Safari only says
 * so with the code 229.
 */
export const isForInputMethod = ({ isComposing, keyCode }: KeyboardEvent) => isComposing || keyCode === 229

/**
 * Escape can cancel a composed word, and Enter completes it. Nothing else on the page may see the key then: a dialog
 * would close, and a field would save half a name.
 */
export function keepKeysForInputMethod() {
  const keep = (event: KeyboardEvent) => {
    if (['Escape', 'Enter'].includes(event.key) && isForInputMethod(event)) event.stopImmediatePropagation()
  }
  addEventListener('keydown', keep, { capture: true })
}
